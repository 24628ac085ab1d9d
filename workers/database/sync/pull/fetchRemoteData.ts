import type { CloudResponse, LoadedEntity, RequestedEntity } from '@/shared/bus/requests/cloud'
import { CloudWrapper } from '../protocol/CloudWrapper'
import { demand } from '../protocol/replies'
import type { Session } from '../protocol/Session'
import { lastPushOf, NEVER } from '../protocol/SyncContext'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'

/** Rows of one table in one answer. Folders come all at once, since they are stored parents first. */
const SLICE = 500

export interface Fetched {
  service: SyncableService
  rows: SyncedRecord[]
  /** The time by the backend's clock when it began to answer. */
  date?: number
  start?: number
  /** Of the last rows of an answer that others follow: the last revision of each table by then. */
  reached?: Record<string, number>
}

/** What was written since the last pull, in the order of the services. A long table comes in slices. */
export async function* fetchRemoteData(session: Session): AsyncGenerator<Fetched> {
  const { vaultId, services, syncContext, signal } = session
  const since = syncContext.lastFetchTimestamp
  if (!vaultId) return yield* await askEach(services, ({ service }) => service.list(vaultId, since))

  const loader = new CloudWrapper(session.context, 'loader')
  const cursors = { ...syncContext.reached?.revisions }
  const request = (service: SyncableService): RequestedEntity => ({
    type: service.eventName,
    timestamp: since ?? NEVER,
    limit: service.tableName === 'projects' ? undefined : SLICE,
    after: cursors[service.tableName],
    except: syncContext.ownRevisions?.[service.tableName],
  })

  function load(asked: SyncableService[]) {
    const reply = demand(loader.initialLoad(vaultId, asked.map(request)))
    // If this pull fails before it reads the reply, a failed reply would count as an unhandled error.
    reply.catch(() => {})
    return { asked, reply }
  }

  for (let next: ReturnType<typeof load> | null = load(services); next;) {
    const asked: SyncableService[] = next.asked
    const reply: CloudResponse<LoadedEntity[]> = await next.reply
    // Tables after one that came in part may refer to its missing rows, so they are asked for again.
    const cut = reply.data?.findIndex(table => table.next !== undefined) ?? -1
    const tables = readTables(cut < 0 ? asked : asked.slice(0, cut + 1), reply)
    for (const { service, rows } of tables) {
      const last = rows.at(-1)?.['revision']
      if (typeof last === 'number') cursors[service.tableName] = last
    }
    // What an ended connection asks for takes the line from the next one.
    signal.throwIfAborted()
    // Fetched while this slice is being applied.
    if (cut >= 0) next = load(services.slice(0, cut + 1))
    else next = asked.length < services.length ? load(services) : null
    if (next) tables.at(-1)!.reached = { ...cursors }
    yield* tables
  }
}

/** What was deleted since the last pull, one list for each service. */
export async function fetchDeleteChanges({ context, vaultId, services, syncContext }: Session): Promise<Fetched[]> {
  const timestamp = syncContext.lastFetchTimestamp ?? NEVER
  if (!vaultId) {
    return askEach(services, ({ service, tableName }) =>
      service.listDeleteChanges(vaultId, Math.min(timestamp, lastPushOf(syncContext, tableName))),
    )
  }
  const requested = services.map(({ eventName: type }) => ({ type, timestamp }))
  const loader = new CloudWrapper(context, 'loader')
  return readTables(services, await demand(loader.initialLoadDeleteChanges(vaultId, requested)))
}

function askEach(
  services: SyncableService[],
  ask: (service: SyncableService) => Promise<Partial<CloudResponse>>,
): Promise<Fetched[]> {
  return Promise.all(
    services.map(async service => {
      const { data, date, start } = await demand(ask(service))
      return { service, rows: readRows(data), date, start }
    }),
  )
}

function readTables(services: SyncableService[], { data, date, start }: CloudResponse<LoadedEntity[]>): Fetched[] {
  return services.map((service, index) => ({ service, rows: readRows(data?.[index]?.entries), date, start }))
}

function readRows(data: unknown): SyncedRecord[] {
  if (!Array.isArray(data)) throw new TypeError('Bad response content')
  return (data as (Partial<SyncedRecord> | null)[]).filter((row): row is SyncedRecord => typeof row?.id === 'string')
}
