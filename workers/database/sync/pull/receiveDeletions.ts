import { bodyOf, idsOf, timeOf } from '../../base/Fields'
import { readCloudStates } from '../protocol/cloudStates'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import { moveOrphansUp } from './moveOrphansUp'
import { readHeld, unchanged, type Arrival, type Held, type Pull } from './Arrival'
import { dayOf } from './mergeDailyDocs'
import { hasUnsentWords, keepDeleted } from './resolveRow'
import { storeArrivals } from './storeArrivals'

const gone = {
  revision: null,
  isSealed: false,
  row: undefined,
  sentRow: undefined,
  lost: undefined,
}
/** How often a deletion is prepared again when a person has changed something in between. */
const ATTEMPTS = 5

/**
 * The ids of those deletions that this device has yet to apply. One that it knows is left out, since the record may have
 * been made again.
 */
export async function listNewlyDeleted(pull: Pull, tableName: string, rows: SyncedRecord[]): Promise<string[]> {
  const states = await readCloudStates(pull.database, tableName, idsOf(rows))
  const isNews = ({ id, revision }: SyncedRecord) => {
    const { revision: known, lost } = states.get(id) ?? {}
    // What was made again after it was deleted is not deleted by a backup from before.
    return lost ? Number(revision) > (pull.lost?.after ?? 0) : known !== null
  }
  return idsOf(rows.filter(isNews))
}

/** Deletes here what was deleted in the cloud. */
export async function receiveDeletions(pull: Pull, service: SyncableService, rows: SyncedRecord[]): Promise<void> {
  const ids = await listNewlyDeleted(pull, service.tableName, rows)
  if (ids.length === 0) return

  const { vaultId } = pull
  const { indexedDB: repository } = service
  const deletions = new Map(rows.map(row => [row.id, row]))
  const going = new Map(ids.map(id => [id, deletions.get(id)]))
  await service.onRemoteDelete?.(ids)
  for (let attempt = 1, isDone = false; !isDone; attempt++) {
    if (attempt > 1 && service.tableName === 'projects') await moveOrphansUp(pull, [], ids)
    await repository.prepareRemoteDeletion(vaultId, ids)
    const stored = await pull.database.table<SyncedRecord>(service.tableName).getExisting(ids)
    const all = [...new Set([...ids, ...((await service.listOfDays?.(pull, service, stored)) ?? [])])]
    isDone = await repository.writes.inTurn(vaultId, all, async () => {
      if (attempt < ATTEMPTS && !(await repository.mayGo(vaultId, ids))) return false
      await applyDeletions(pull, service, going, all)
      return true
    })
  }
}

/** `all` are those that go and the other pages of their days, which get what was written in them and not sent. */
async function applyDeletions(
  pull: Pull,
  service: SyncableService,
  going: ReadonlyMap<string, SyncedRecord | undefined>,
  all: string[],
): Promise<void> {
  const held = await readHeld(pull, service, all)
  const arrivals = held.map(record =>
    going.has(record.id) ? depart(service, record, going.get(record.id)) : unchanged(record, {}),
  )
  await service.joinDays?.(pull, arrivals)
  await service.beforeStoring?.(pull, arrivals)
  await storeArrivals(pull, service, arrivals)
  if (arrivals.some(({ record, stored }) => record?.['archived'] && record !== stored)) {
    const message = 'A page that you changed was deleted on another device. It is kept in the archive.'
    pull.context.emit('toast', 'message', { message })
  }
}

/** What becomes of a record here that was deleted in the cloud. */
export function depart(service: SyncableService, held: Held, deletion: SyncedRecord | undefined): Arrival {
  const { stored, state, cloudRow } = held
  if (service.takes?.(stored, null) === false) return unchanged(held, gone)
  const day = dayOf(stored) || held.state.day
  const arrival = { ...held, record: null, state: { ...held.state, ...gone, day, owed: undefined } }
  if (!stored || !bodyOf(stored, 'content')) return arrival
  // A backup may have taken the last words from the cloud before their deletion: whoever deleted the page never saw them.
  const isSeen = !state.lost || timeOf(cloudRow?.updatedAt) <= timeOf(deletion?.['changedAt'])
  if (!hasUnsentWords(service, isSeen ? held : { ...held, cloudRow: undefined })) return arrival

  const { record, owed } = keepDeleted(stored)
  return { ...arrival, record, state: { ...arrival.state, row: held.state.row, owed } }
}
