import { compact, groupBy, sortBy, uniqBy } from 'lodash-es'
import type { LostRevisions, Origin } from '@/shared/cloud/contract'
import { ChangeType } from '@/shared/records'
import { readPage } from '../../base/records/readPage'
import type { Database } from '../../layer/Database'
import { timeOf } from '../../base/Fields'
import { recordKey } from '../changeSets/readChangesSince'
import { CLOUD_STATES, isInCloud, listLost, makeGood, storeCloudStates, type CloudState } from '../protocol/cloudStates'
import { demand } from '../protocol/replies'
import { tablesOf, type Session } from '../protocol/Session'
import { ledTo, listSeenRevisions, NEVER } from '../protocol/SyncContext'
import { differingFields, isWritten, keptRow } from '../services/recordFields'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import { unchanged, type Arrival, type Held, type OpenedOrigin, type Pull } from './Arrival'
import { decryptIncomingData, type OpenedRow } from './decryptIncomingData'
import { fetchDeleteChanges, type Fetched } from './fetchRemoteData'
import { joinPages } from './joinChanges'

const STATES_AT_ONCE = 500

type StoredState = CloudState & { id: string }

/**
 * Begins a pull with what was deleted. When a backup was put back, all records whose rows are lost are noted as to be
 * sent, and so are lost deletions. This pull then brings all rows that there are.
 */
export async function fetchDeletions(session: Session): Promise<{ deletions: Fetched[]; lost: LostRevisions | null }> {
  const deletions = await fetchDeleteChanges(session)
  const lost = await findLostRevisions(session, deletions[0]?.start)
  if (!lost) return { deletions, lost }
  const lastSeen = Math.max(...listSeenRevisions(session.syncContext))
  // If this pull breaks off, the next one finds the same.
  const lastRevision = lost.before - 1
  Object.assign(session.syncContext, { lastFetchTimestamp: NEVER, ownRevisions: {}, writtenIn: [], lastRevision })
  const known = await fetchDeleteChanges(session)
  await oweLost(session, lost, known, lastSeen)
  return { deletions: known, lost }
}

/** The backend is asked only after it was started again. */
async function findLostRevisions(session: Session, start: number | undefined): Promise<LostRevisions | null> {
  const { syncContext } = session
  const isNew = start !== undefined && (start !== syncContext.start || !syncContext.starts)
  return isNew ? askForLost(session, listSeenRevisions(syncContext)) : null
}

async function askForLost({ context, syncContext }: Session, revisions: number[]): Promise<LostRevisions | null> {
  const seen = { revisions, starts: syncContext.starts ?? [] }
  const { data } = await demand(context.invoke('cloudService', 'cloud find lost revisions', seen))
  syncContext.starts = data?.starts ?? []
  return data?.lost ?? null
}

async function oweLost(
  session: Session,
  { after, before }: LostRevisions,
  deletions: Fetched[],
  lastSeen: number,
): Promise<void> {
  const { database, syncContext } = session
  const { start = 0 } = syncContext
  const table = database.table<StoredState>(CLOUD_STATES)
  const tables = tablesOf(session)
  const deleted = new Set(
    deletions.flatMap(({ service, rows }) => rows.map(({ id: key }) => recordKey({ table: service.tableName, key }))),
  )
  const mayBeLost = ({ id, table, revision, owed }: StoredState) =>
    tables.includes(table) && (revision ? revision > after && revision < before : !owed && !deleted.has(id))
  for (let cursor: string | null = null; ;) {
    const states: StoredState[] = await readPage(table, cursor, STATES_AT_ONCE, mayBeLost)
    const stored = await listStored(database, states)
    await storeCloudStates(
      database,
      states.flatMap(state => {
        const { revision, row, owed = [] } = state
        // A pull that broke off may have brought it from a later start.
        const present = { revision: revision ?? 0, start: (revision ?? 0) > lastSeen ? 0 : start, row }
        // Of several backups the first counts, unless the record was joined with what others had written after it.
        const isNews = !state.lost || state.lost.revision < present.revision
        const known = { ...state, ...(isNews && { ...makeGood(state), lost: present }), row: undefined }
        if (stored.has(state.id) === isInCloud(state)) return { ...known, revision: null, owed }
        // Of a row that was refused here, or deleted by a change that is still in the log, nothing is known now.
        return isInCloud(state) ? { ...known, revision: undefined } : []
      }),
    )
    if (states.length < STATES_AT_ONCE) return
    cursor = states.at(-1)!.id
  }
}

/** Which of these records are here. */
async function listStored(database: Database, states: StoredState[]): Promise<Set<string>> {
  const lists = Object.entries(groupBy(states, 'table')).map(async ([table, ofTable]) => {
    const rows = await database.table<{ id: string }>(table).getExisting(ofTable.map(({ key }) => key))
    return rows.map(({ id: key }) => recordKey({ table, key }))
  })
  return new Set((await Promise.all(lists)).flat())
}

/**
 * For a row that comes from a backup although this device has a later state of the record, or knows that it was deleted:
 * that is sent back. So it is when another device has sent a record that it did not know as deleted. Null for any other
 * row, such as one in which somebody has written since.
 */
export function replaceRestored(
  { lost, syncContext }: Pull,
  service: SyncableService,
  held: Held,
  revision: number,
  row: OpenedRow | null,
): Arrival | null {
  const { stored, state } = held
  if (!stored) {
    const isDeleted = state.revision === null && (lost || state.lost)
    const isOld = !row || timeOf(row.opened.updatedAt) <= timeOf(state.deletedState)
    return isDeleted && isOld ? unchanged(held, { revision, lost: undefined, owed: [] }) : null
  }
  const isRefused = lost && row && service.takes?.(stored, row.opened) === false
  const isFormer = isRefused || listLost(state).some(row => ledTo(syncContext, revision, row))
  if (!state.lost || !isFormer) return null
  const owed = differingFields(stored, row?.opened ?? {}).filter(field => isWritten(service, field))
  return unchanged(held, { row: row ? keptRow(service, row.sealed) : undefined, revision, owed })
}

/**
 * Leaves out rows of a backup that are deleted again at once (`deleteAgain`). One that others have used since comes back,
 * unless this device has kept the record for itself, such as a vault that has left the cloud.
 */
export async function withoutDeletedAgain(
  { database, lost }: Pull,
  service: SyncableService,
  rows: SyncedRecord[],
  states: Map<string, CloudState>,
): Promise<SyncedRecord[]> {
  if (!lost || !service.deleteAgain) return rows
  const left = new Set<string>()
  for (const { id: key } of rows) {
    const state = states.get(key)
    if (state?.revision !== null) continue
    const obj = await database.table<SyncedRecord>(service.tableName).get(key)
    if (obj && (await service.filter?.({ type: ChangeType.UPDATE, key, obj, fields: [] }))) continue

    const isGone = await service.deleteAgain(key, lost.after)
    if (isGone || obj) left.add(key)
    const known = { ...state, lost: undefined, owed: undefined }
    await storeCloudStates(database, [left.has(key) ? known : { ...known, revision: undefined }])
  }
  return rows.filter(({ id }) => !left.has(id))
}

/** From what others went on with those of these records that were lost. */
export async function readOrigins(
  pull: Pull,
  service: SyncableService,
  ids: string[],
  states: Map<string, CloudState>,
): Promise<Map<string, OpenedOrigin[]>> {
  const lostIds = ids.filter(id => states.get(id)?.lost?.revision)
  if (!service.keepsRows || lostIds.length === 0) return new Map()
  const revisions = lostIds.map(id => states.get(id)!.lost!.revision)
  const request = service.service.listOrigins(pull.vaultId, lostIds, Math.min(...revisions))
  const origins = Object.entries((await demand(request)).data ?? {})
  const all = origins.flatMap(([, ofRecord]) => ofRecord)
  // Whoever has sent them back may know of starts that were unknown before.
  const isUnknown = ({ start }: Origin) => !pull.syncContext.starts?.some(([first]) => first === start)
  if (all.some(isUnknown)) await askForLost(pull, [])
  const withRows = all.filter(({ row }) => row)
  const rows = await decryptIncomingData(pull, service, compact(all.map(({ row }) => row)), states)
  const opened = new Map(withRows.map((origin, index) => [origin, rows[index]?.opened]))
  return new Map(
    origins.map(([id, ofRecord]) => [id, ofRecord.map(origin => ({ ...origin, row: opened.get(origin) }))]),
  )
}

/**
 * For a lost record that was sent back by another device, or written in, before this one could send its own. Both had the
 * same history for a while, so the rows from which they went apart are the latest that led to both.
 */
export function withCommonRow({ syncContext }: Pick<Pull, 'syncContext'>, held: Held, revision: number): Held {
  const { id, state, cloudRow, sentRows = [], lostRows = [], origins = [] } = held
  if (!state.lost) return held
  // Earlier ones are in the row that this device has joined with its own already, and later ones not yet in this row.
  const joined = cloudRow ? (state.revision ?? 0) : 0
  const news = origins.filter(({ next }) => next > joined && next <= revision)
  if (cloudRow && news.length === 0) return held

  const start = syncContext.starts?.at(-1)?.[0] ?? 0
  const present = cloudRow ? [] : [{ revision, start, row: undefined }]
  const common = listLost(state).flatMap((lost, index) =>
    [...news, ...present].flatMap(origin => {
      if (ledTo(syncContext, lost.revision, origin)) return { ...lost, row: lostRows[index] }
      return ledTo(syncContext, origin.revision, lost) ? origin : []
    }),
  )
  const known = uniqBy([{ revision: state.revision ?? 0, start, row: cloudRow }, ...common], 'revision')
  const isIncluded = (revision: number) =>
    known.some(later => later.row && later.revision > revision && ledTo(syncContext, revision, later))
  const rows = sortBy(known, 'revision').flatMap(({ row, revision }) => (row && !isIncluded(revision) ? row : []))
  // There can be several, each with words that the others lack. Without any, all that either side has stays.
  const join = (one: unknown, other: unknown) => (one === undefined ? other : joinPages(null, one, other))
  const commonRow = rows.reduce<SyncedRecord>(
    (joined, row) => ({ ...joined, ...row, content: join(joined['content'], row['content']) }),
    { id },
  )
  const withText = (content: unknown) => ({ ...commonRow, content })
  const mayHave = sentRows.map(({ content }) => withText(content))
  if (lostRows[0]) mayHave.push(withText(join(commonRow['content'], lostRows[0]['content'])))
  // Since then all fields may have been changed here.
  return { ...held, state: { ...state, revision: null }, edit: undefined, cloudRow: commonRow, sentRows: mayHave }
}
