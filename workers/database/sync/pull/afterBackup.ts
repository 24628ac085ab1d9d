import type { LostRevisions } from '@/shared/cloud/contract'
import { readPage } from '../../base/records/readPage'
import { CLOUD_STATES, storeCloudStates, type CloudState } from '../protocol/cloudStates'
import { demand } from '../protocol/replies'
import { tablesOf, type Session } from '../protocol/Session'
import { listSeenRevisions, NEVER } from '../protocol/SyncContext'
import { differingFields, isWritten, keptRow } from '../services/recordFields'
import type { SyncableService } from '../services/SyncableService'
import { unchanged, type Arrival, type Held, type Pull } from './Arrival'
import type { OpenedRow } from './decryptIncomingData'
import { fetchDeleteChanges, type Fetched } from './fetchRemoteData'

const STATES_AT_ONCE = 500

type StoredState = CloudState & { id: string }

/**
 * Begins a pull with what was deleted. When a backup was put back, all records whose rows are lost are noted as to be
 * sent, and this pull brings all rows that there are.
 */
export async function fetchDeletions(session: Session): Promise<{ deletions: Fetched[]; lost: LostRevisions | null }> {
  const deletions = await fetchDeleteChanges(session)
  const lost = await findLostRevisions(session, deletions[0]?.start)
  if (!lost) return { deletions, lost }
  await oweLost(session, lost)
  // If this pull breaks off, the next one finds the same.
  const lastRevision = lost.before - 1
  Object.assign(session.syncContext, { lastFetchTimestamp: NEVER, ownRevisions: {}, lastRevision })
  return { deletions: await fetchDeleteChanges(session), lost }
}

/** The backend is asked only after it was started again. */
async function findLostRevisions(session: Session, start: number | undefined): Promise<LostRevisions | null> {
  const { context, syncContext } = session
  if (start === undefined || start === syncContext.start) return null
  const revisions = listSeenRevisions(syncContext)
  const { data } = await demand(context.invoke('cloudService', 'cloud find lost revisions', { revisions }))
  return data?.lost ?? null
}

async function oweLost(session: Session, { after, before }: LostRevisions): Promise<void> {
  const { database } = session
  const table = database.table<StoredState>(CLOUD_STATES)
  const tables = tablesOf(session)
  const isLost = ({ table, revision }: CloudState) =>
    tables.includes(table) && typeof revision === 'number' && revision > after && revision < before
  for (let cursor: string | null = null; ;) {
    const lost: StoredState[] = await readPage(table, cursor, STATES_AT_ONCE, isLost)
    await storeCloudStates(
      database,
      lost.map(state => ({ ...state, revision: null, isLost: true, owed: state.owed ?? [] })),
    )
    if (lost.length < STATES_AT_ONCE) return
    cursor = lost.at(-1)!.id
  }
}

/**
 * For a row that comes from a backup although this device has a later state of the record, or knows that it was deleted:
 * that is sent back. Null for any other row.
 */
export function replaceRestored(
  { lost }: Pull,
  service: SyncableService,
  held: Held,
  revision: number,
  row: OpenedRow | null,
): Arrival | null {
  const { stored, state } = held
  if (!lost) return null
  if (!stored) return state.revision === null ? unchanged(held, { revision, isLost: undefined, owed: [] }) : null
  if (!state.isLost || revision > lost.after) return null
  const owed = differingFields(stored, row?.opened ?? {}).filter(field => isWritten(service, field))
  // Other devices, too, have gone on from this row.
  const known = { row: row ? keptRow(service, row.sealed) : undefined, sentRow: undefined }
  return unchanged(held, { ...known, revision, isLost: undefined, owed })
}

/**
 * Another device may have sent its own state of a lost record first. If that does not hold all that the cloud had, as
 * this device knows it, all that either side has stays.
 */
export function withoutLostBase(held: Held): Held {
  const { id, state, cloudRow } = held
  if (!state.isLost) return held
  const sentRow = cloudRow && { id, content: cloudRow['content'] }
  return { ...held, edit: undefined, cloudRow: { id }, sentRow }
}
