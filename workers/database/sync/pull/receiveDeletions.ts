import { bodyOf, idsOf } from '../../base/Fields'
import { readCloudStates } from '../protocol/cloudStates'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import { moveOrphansUp } from './moveOrphansUp'
import { readHeld, unchanged, type Arrival, type Held, type Pull } from './Arrival'
import { dayOf, listPagesOfDays } from './mergeDailyDocs'
import { hasUnsentText, keepDeleted } from './resolveRow'
import { storeArrivals } from './storeArrivals'

const gone = { revision: null, isSealed: false, row: undefined, sentRow: undefined }
/** How often a deletion is prepared again when a person has changed something in between. */
const ATTEMPTS = 5

/**
 * Deletes here what was deleted in the cloud. A deletion that this device knows is skipped, since the record may have
 * been made again.
 */
export async function receiveDeletions(pull: Pull, service: SyncableService, rows: SyncedRecord[]): Promise<void> {
  const states = await readCloudStates(pull.database, service.tableName, idsOf(rows))
  const ids = idsOf(rows).filter(id => states.get(id)?.revision !== null)
  if (ids.length === 0) return

  const { vaultId } = pull
  const { indexedDB: repository } = service
  await service.onRemoteDelete?.(ids)
  for (let attempt = 1, isDone = false; !isDone; attempt++) {
    if (attempt > 1 && service.tableName === 'projects') await moveOrphansUp(pull, [], ids)
    await repository.prepareRemoteDeletion(vaultId, ids)
    isDone = await repository.writes.inTurn(vaultId, ids, async () => {
      if (attempt < ATTEMPTS && !(await repository.mayGo(vaultId, ids))) return false
      await applyDeletions(pull, service, ids)
      return true
    })
  }
}

async function applyDeletions(pull: Pull, service: SyncableService, ids: string[]): Promise<void> {
  const held = await readHeld(pull, service, ids)
  const arrivals = await Promise.all(held.map(record => depart(pull, service, record)))
  await storeArrivals(pull, service, arrivals)
  if (arrivals.some(({ record, stored }) => record?.['archived'] && record !== stored)) {
    const message = 'A page that you changed was deleted on another device. It is kept in the archive.'
    pull.context.emit('toast', 'message', { message })
  }
}

async function depart(pull: Pull, service: SyncableService, held: Held): Promise<Arrival> {
  const { stored } = held
  if (service.takes?.(stored, null) === false) return unchanged(held, gone)
  const day = dayOf(stored) || held.state.day
  const arrival = { ...held, record: null, state: { ...held.state, ...gone, day, owed: undefined } }
  if (!stored || !bodyOf(stored, 'content') || !hasUnsentText(service, held)) return arrival

  // The day has another page by now, and the last text of this one becomes a version of that.
  const pageOfDay = (await listPagesOfDays(pull, service, [stored])).find(id => id !== held.id)
  if (pageOfDay) return { ...arrival, overwritten: { ...stored, id: pageOfDay } }
  const { record, owed } = keepDeleted(stored)
  return { ...arrival, record, state: { ...arrival.state, row: held.state.row, owed } }
}
