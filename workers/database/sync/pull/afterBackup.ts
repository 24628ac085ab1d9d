import { groupBy, sortBy, uniqBy } from 'lodash-es'
import type { LostRevisions } from '@/shared/cloud/contract'
import { ChangeType } from '@/shared/records'
import { readPage } from '../../base/records/readPage'
import type { Database } from '../../layer/Database'
import { timeOf } from '../../base/Fields'
import { recordKey } from '../changeSets/readChangesSince'
import { CLOUD_STATES, isInCloud, storeCloudStates, type CloudState } from '../protocol/cloudStates'
import { demand } from '../protocol/replies'
import { tablesOf, type Session } from '../protocol/Session'
import { forgetPulls, ledTo, listSeenRevisions } from '../protocol/SyncContext'
import { differingFields, isWritten, keptRow } from '../services/recordFields'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import { unchanged, type Arrival, type Held, type Pull } from './Arrival'
import type { OpenedRow } from './decryptIncomingData'
import { fetchDeleteChanges, type Fetched } from './fetchRemoteData'

const STATES_AT_ONCE = 500
const MOST_STARTS = 100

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
  forgetPulls(session.syncContext)
  Object.assign(session.syncContext, { writtenIn: [], lastRevision })
  const known = await fetchDeleteChanges(session)
  await oweLost(session, lost, known, lastSeen)
  return { deletions: known, lost }
}

/** The backend is asked only after it was started again. */
async function findLostRevisions(session: Session, start: number | undefined): Promise<LostRevisions | null> {
  const { context, syncContext } = session
  const { starts } = syncContext
  if (start === undefined || (start === syncContext.start && starts)) return null
  const seen = { revisions: listSeenRevisions(syncContext), starts: starts ?? [] }
  const { data } = await demand(context.invoke('cloudService', 'cloud find lost revisions', seen))
  // A backup has forgotten some.
  const known = uniqBy([...(data?.starts ?? []), ...seen.starts], ([first]) => first)
  syncContext.starts = sortBy(known, ([first]) => first).slice(-MOST_STARTS)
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
        const { revision, owed = [] } = state
        // A pull that broke off may have brought it from a later start.
        const present = { revision: revision ?? 0, start: (revision ?? 0) > lastSeen ? 0 : start }
        // Of several backups the first counts, unless the record was joined with what others had written after it.
        const isNews = !state.lost || state.lost.revision < present.revision
        const known = { ...state, ...(isNews && { lost: present }) }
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
  const isFormer = isRefused || (state.lost && ledTo(syncContext, revision, state.lost))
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

/**
 * For a lost record in which others have written before this device could send its own. Nobody knows from which text they
 * went on, also where this device has seen the row of the backup: they may have sent back what they had. So it is as if
 * it was never in the cloud, and all that either says stays. What is private on one side is private.
 */
export function withoutBase(held: Held, row: SyncedRecord): Held {
  const { id, stored, state } = held
  if (!stored || !state.lost) return held
  const cloudRow = { id, sharingUuid: stored['sharingUuid'] || row['sharingUuid'] }
  return { ...held, edit: undefined, cloudRow, sentRows: [], state: { ...state, revision: null } }
}
