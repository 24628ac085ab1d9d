import { groupBy } from 'lodash-es'
import type { LostRevisions, ReturnedRow } from '@/shared/cloud/contract'
import { readPage } from '../../base/records/readPage'
import type { Database } from '../../layer/Database'
import { recordKey } from '../changeSets/readChangesSince'
import { CLOUD_STATES, isInCloud, storeCloudStates, type CloudState } from '../protocol/cloudStates'
import { demand } from '../protocol/replies'
import { tablesOf, type Session } from '../protocol/Session'
import { listSeenRevisions, NEVER } from '../protocol/SyncContext'
import { differingFields, isWritten, keptRow, timeOf } from '../services/recordFields'
import type { SyncableService } from '../services/SyncableService'
import { unchanged, type Arrival, type Held, type Pull } from './Arrival'
import type { OpenedRow } from './decryptIncomingData'
import { fetchDeleteChanges, type Fetched } from './fetchRemoteData'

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
  // If this pull breaks off, the next one finds the same.
  const lastRevision = lost.before - 1
  Object.assign(session.syncContext, { lastFetchTimestamp: NEVER, ownRevisions: {}, lastRevision })
  const known = await fetchDeleteChanges(session)
  await oweLost(session, lost, known)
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

async function oweLost(session: Session, { after, before }: LostRevisions, deletions: Fetched[]): Promise<void> {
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
        const { revision, row, owed = [], lost = { revision: revision ?? 0, start, row } } = state
        const known = { ...state, lost: { ...lost, joinedWith: undefined }, row: undefined, sentRow: undefined }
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
  if (!lost || !state.lost || revision > lost.after) return null
  const owed = differingFields(stored, row?.opened ?? {}).filter(field => isWritten(service, field))
  return unchanged(held, { row: row ? keptRow(service, row.sealed) : undefined, revision, owed })
}

/** Which of these rows another device has sent back, by their ids. */
export async function listReturned(
  { vaultId }: Pull,
  { service, keepsRows }: SyncableService,
  lostIds: string[],
): Promise<Record<string, ReturnedRow>> {
  if (!keepsRows || lostIds.length === 0) return {}
  return (await demand(service.listReturned(vaultId, lostIds))).data ?? {}
}

/**
 * For a lost record that was sent back by another device, or written in, before this one could send its own. Both had the
 * same history for a while, so the row from which they went apart is the later one that both knew.
 */
export function withCommonRow(held: Held, { opened }: OpenedRow): Held {
  const { id, state, cloudRow, lostRow, returned } = held
  const { lost } = state
  if (!lost) return held
  const isJoined = lost.joinedWith !== undefined
  if (isJoined && lost.joinedWith === (returned?.revision ?? 0)) return held
  // Since then all fields may have been changed here.
  const after = { ...held, state: { ...state, revision: null }, edit: undefined, sentRow: undefined }
  if (!returned && cloudRow) return after
  if (returned && lost.start && returned.start === lost.start && !isJoined) {
    if (returned.revision >= lost.revision) return { ...after, cloudRow: lostRow }
    if (returned.isUnchanged) return { ...after, cloudRow: opened }
  }
  // If it does not hold all that the cloud had, as this device knows it, all that either side has stays.
  return { ...after, cloudRow: { id }, sentRow: isJoined || !lostRow ? undefined : { id, content: lostRow['content'] } }
}
