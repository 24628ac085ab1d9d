import { chunk, partition, times, uniqBy } from 'lodash-es'
import { ChangeType } from '@/shared/records'
import { KeyedQueue } from '@/shared/timing'
import { isSame } from '../../base/Fields'
import type { OutgoingChange } from '../changeSets/changes'
import { isInCloud, readCloudStates, storeCloudStates } from '../protocol/cloudStates'
import type { Session } from '../protocol/Session'
import { readEdits, type Edit } from '../services/readEdits'
import type { SyncableService } from '../services/SyncableService'
import { noteOutcomes } from './noteOutcomes'
import { listUnsentParents, prepareSendings, type Sending } from './prepareSendings'
import { tellTooLarge } from './refuseForSize'
import { sendPrepared } from './sendChanges'

const BATCH = 50
/** Batches of pages that are sent at a time. Reading, encrypting, sending and storing are done by different threads. */
const LANES = 4
/** With at least so many changes the window shows a progress. */
const MANY = 10
/** One at a time for each vault: otherwise two lanes could both send the same new folder. */
const parentTurns = new KeyedQueue()

/**
 * Sends changes, table by table. Folders come before what lies in them and are deleted after it. When this resolves,
 * each change is in the cloud, was not meant for it, or is noted as owed.
 */
export async function processLocalChanges(session: Session, changes: OutgoingChange[]): Promise<void> {
  const { services, sendReporter, syncContext } = session
  const passes = [
    ...services.map(service => ({ service, isDeletion: false })),
    ...services.toReversed().map(service => ({ service, isDeletion: true })),
  ].map(({ service, isDeletion }) => ({
    service,
    changes: changes.filter(
      ({ table, type }) => table === service.tableName && (type === ChangeType.DELETE) === isDeletion,
    ),
  }))
  const total = passes.reduce((sum, pass) => sum + pass.changes.length, 0)
  if (total === 0) return

  if (total >= MANY) updateProgress(session, 'LOADING')
  sendReporter.start()
  sendReporter.progress(0, total)
  try {
    for (const pass of passes) await pushTable(session, pass.service, pass.changes)
    await syncContext.save()
  } finally {
    tellTooLarge(session)
    sendReporter.done()
    updateProgress(session, 'DONE')
  }
}

async function pushTable(session: Session, service: SyncableService, changes: OutgoingChange[]): Promise<void> {
  const { vaultId, signal, sendReporter } = session
  // A record that was changed while the first upload began comes twice. Its second request would be refused.
  const news = uniqBy(await withoutPulled(session, changes), 'key')
  sendReporter.progress(changes.length - news.length)
  // Each image is sent by itself, since the bytes of twenty would have to arrive within one time-out.
  const batches = chunk(news, service.tableName === 'images' ? 1 : BATCH)
  async function sendWhileSomeAreLeft(): Promise<void> {
    for (let batch = batches.shift(); batch; batch = batches.shift()) {
      signal.throwIfAborted()
      await pushEdits(session, service, await readEdits(service, vaultId, batch))
      sendReporter.progress(batch.length)
    }
  }
  const lanes = times(service.tableName === 'documents' ? LANES : 1, sendWhileSomeAreLeft)
  // After a failure no further batch is begun, and those under way are awaited before this rejects.
  await Promise.allSettled(lanes.map(lane => lane.finally(() => batches.splice(0))))
  await Promise.all(lanes)
}

async function pushEdits(
  session: Session,
  service: SyncableService,
  edits: Edit[],
  seen = new Set<string>(),
): Promise<void> {
  if (edits.length === 0) return
  for (const { key } of edits) seen.add(key)
  const prepared = await prepareSendings(session, service, edits)
  const [known, sendings] = partition(prepared.sendings, isThere)
  const settled = known.map(({ state }) => ({ ...state, sentRow: undefined, owed: undefined }))
  const sent = sendings.flatMap(({ state }) => (state.sentRow ? state : []))
  await storeCloudStates(session.database, [...prepared.settled, ...settled, ...sent])

  // Folders are sent first, or another device could not place the record.
  async function pushParents(): Promise<void> {
    const parentIds = (await listUnsentParents(session, service, sendings)).filter(id => !seen.has(id))
    const parents = parentIds.map(key => ({ type: ChangeType.CREATE, key, fields: [] }))
    const folders = session.services.find(({ tableName }) => tableName === 'projects')
    if (folders) await pushEdits(session, folders, parents, seen)
  }
  await (service.tableName === 'documents' ? parentTurns.run([session.vaultId], pushParents) : pushParents())

  await sendPrepared(session, service, sendings, outcomes => noteOutcomes(session, service, outcomes))
}

/** Whether the cloud has exactly this, as it has of new pages after a pull (`pushAhead.ts`). */
function isThere({ type, state, formerlySent }: Sending): boolean {
  const isKnown = type === ChangeType.UPDATE && !state.lost && !formerlySent && state.row !== undefined
  return isKnown && isSame(state.row, state.sentRow)
}

/** Leaves out records of the first upload that came from the cloud. Later changes of them are in the log. */
async function withoutPulled({ database }: Session, changes: OutgoingChange[]): Promise<OutgoingChange[]> {
  const uploaded = changes.filter(({ type, source }) => type === ChangeType.CREATE && source === undefined)
  if (!uploaded[0]) return changes
  const keys = uploaded.map(({ key }) => key)
  const states = await readCloudStates(database, uploaded[0].table, keys)
  return changes.filter(change => !uploaded.includes(change) || !isInCloud(states.get(change.key)))
}

function updateProgress({ context, vaultId: id }: Session, state: 'LOADING' | 'DONE'): void {
  const status = { state, message: 'Syncing data to cloud' }
  if (id) context.emit('store', 'dispatch:vault/indexedDBUpdate', { id, status, isStatusUpdate: true })
}
