import { compact, groupBy } from 'lodash-es'
import type { LostRevisions } from '@/shared/cloud/contract'
import { ChangeType } from '@/shared/records'
import { readPage } from '../../base/records/readPage'
import type { Database } from '../../layer/Database'
import { recordKey } from '../changeSets/readChangesSince'
import { CLOUD_STATES, isInCloud, storeCloudStates, type CloudState, type LostRow } from '../protocol/cloudStates'
import { demand } from '../protocol/replies'
import { tablesOf, type Session } from '../protocol/Session'
import { listSeenRevisions, NEVER } from '../protocol/SyncContext'
import { differingFields, isWritten, keptRow, timeOf } from '../services/recordFields'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import { unchanged, type Arrival, type Held, type OpenedOrigin, type Pull } from './Arrival'
import { decryptIncomingData, type OpenedRow } from './decryptIncomingData'
import { fetchDeleteChanges, type Fetched } from './fetchRemoteData'

const STATES_AT_ONCE = 500
/** Microseconds, as revisions are. No start of the backend is that fast. */
const SHORTEST_START = 10_000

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
  Object.assign(session.syncContext, { lastFetchTimestamp: NEVER, ownRevisions: {}, lastRevision })
  const known = await fetchDeleteChanges(session)
  await oweLost(session, lost, known, lastSeen)
  return { deletions: known, lost }
}

/** The backend is asked only after it was started again. */
async function findLostRevisions(session: Session, start: number | undefined): Promise<LostRevisions | null> {
  const { context, syncContext } = session
  if (start === undefined || start === syncContext.start) return null
  const revisions = listSeenRevisions(syncContext)
  const { data } = await demand(context.invoke('cloudService', 'cloud find lost revisions', { revisions }))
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
        const lost = state.lost && state.lost.joinedWith === undefined ? state.lost : present
        const known = { ...state, lost, row: undefined }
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
  { lost }: Pull,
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
  const isRefused = row && service.takes?.(stored, row.opened) === false
  if (!lost || !state.lost || (revision > lost.after && !isRefused)) return null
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
): Promise<Map<string, OpenedOrigin>> {
  const lostIds = ids.filter(id => states.get(id)?.lost?.revision)
  if (!service.keepsRows || lostIds.length === 0) return new Map()
  const revisions = lostIds.map(id => states.get(id)!.lost!.revision)
  const request = service.service.listOrigins(pull.vaultId, lostIds, Math.min(...revisions))
  const origins = Object.entries((await demand(request)).data ?? {})
  const rows = await decryptIncomingData(pull, service, compact(origins.map(([, { row }]) => row)), states)
  const opened = new Map(rows.flatMap(row => (row ? [[row.opened.id, row.opened]] : [])))
  return new Map(origins.map(([id, origin]) => [id, { ...origin, row: opened.get(id) }]))
}

/**
 * For a lost record that was sent back by another device, or written in, before this one could send its own. Both had the
 * same history for a while, so the row from which they went apart is the later one that both knew.
 */
export function withCommonRow(held: Held): Held {
  const { id, state, cloudRow, sentRows = [], lostRow, origin } = held
  const { lost } = state
  if (!lost) return held
  const isJoined = lost.joinedWith !== undefined
  if (isJoined && lost.joinedWith === (origin?.revision ?? 0)) return held
  const isRowKnown = origin && !isJoined && isKnown(origin, lost)
  const commonRow = isRowKnown && (origin.revision >= lost.revision ? lostRow : origin.row)
  // If it does not hold all that the cloud had, as this device knows it, all that either side has stays.
  const row = (!origin && cloudRow) || commonRow || { id }
  const mayHave = compact([...sentRows, isJoined ? cloudRow : null, lostRow]).map(({ content }) => ({
    ...row,
    content,
  }))
  // Since then all fields may have been changed here.
  return { ...held, state: { ...state, revision: null }, edit: undefined, cloudRow: row, sentRows: mayHave }
}

/**
 * Whether the two revisions are of one history: what the backup had, all devices know. Each start of the backend leaps to
 * the time of its clock, and then counts. So two that lie close together were given by the same run.
 */
function isKnown(origin: OpenedOrigin, lost: LostRow): boolean {
  if (origin.start === null) return origin.revision < lost.revision
  const isOneRun = Math.abs(origin.revision - lost.revision) < SHORTEST_START
  return isOneRun || (origin.start > 0 && origin.start === lost.start)
}
