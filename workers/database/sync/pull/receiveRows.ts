import { chunk, remove } from 'lodash-es'
import { idsOf, timeOf } from '../../base/Fields'
import { readCloudStates, readMerged, type CloudState } from '../protocol/cloudStates'
import { lastPushOf } from '../protocol/SyncContext'
import { keptRow } from '../services/recordFields'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import { replaceRestored, withoutBase, withoutDeletedAgain } from './afterBackup'
import { readHeld, unchanged, type Arrival, type Held, type Pull } from './Arrival'
import { decryptIncomingData, type OpenedRow } from './decryptIncomingData'
import type { Twins } from './findTwins'
import { followMergedFolders } from './followMergedFolders'
import { joinTwins, listMerged } from './joinTwins'
import { depart, listNewlyDeleted, receiveDeletions } from './receiveDeletions'
import { resolveRow } from './resolveRow'
import { storeArrivals } from './storeArrivals'

const SEALED_AT_ONCE = 125

/**
 * Brings rows of the cloud into their table. What a table does of its own stands in `arrivalSteps.ts`. The rest is the same
 * for all:
 *
 * 1. Most of what a pull fetches, this device has written or had before. Only news go on.
 * 2. They are stored in groups, since a path is made from that of the folder above. Many or long rows are decrypted in
 *    another thread while earlier ones are stored.
 * 3. Of what is `deleted`, pages go before. Not so a record that is the same as an arriving one, or the page of a day that
 *    another one takes over: its file is that one's by now, and must not go to the trash. So these go together with its row.
 * 4. Records that are the same under two ids are looked for (`findSame`), then files leave the places of others.
 * 5. While no one else can change them, all records that are concerned are read, each row is joined with what was changed
 *    here (`resolveRow.ts`), and those that are the same become one (`joinTwins.ts`).
 * 6. What belongs to a record that is gone follows to the one that stays, and all is stored.
 */
export async function receiveRows(
  pull: Pull,
  service: SyncableService,
  rows: SyncedRecord[],
  deleted: SyncedRecord[] = [],
): Promise<void> {
  const states = await readCloudStates(pull.database, service.tableName, idsOf(rows))
  const unknown = rows.filter(row => states.get(row.id)?.revision !== revisionOf(row))
  const news = await withoutDeletedAgain(pull, service, unknown, states)
  pull.loadReporter.increaseTotal(news.length)
  const findSame = async (rows: SyncedRecord[]): Promise<Twins> =>
    (await service.findSame?.(pull, service, rows, idsOf(news))) ?? new Map()

  const groups = [...(service.inGroups?.(news, states) ?? (news.length > 0 ? [news] : []))].flatMap(rows =>
    rows[0]?.['sealProof'] ? chunk(rows, SEALED_AT_ONCE) : [rows],
  )
  const openings = groups.map(group => decryptIncomingData(pull, service, group, states))
  void Promise.allSettled(openings)

  let takenOver: SyncedRecord[] = []
  const leaving = new Map<string, SyncedRecord>()
  if (deleted.length > 0) {
    const twinIds = [...(await findSame((await Promise.all(openings)).flatMap(listOpened))).values()]
    const ofDays = (await service.listOfDays?.(pull, service, news)) ?? []
    takenOver = remove(deleted, ({ id }) => twinIds.includes(id) || ofDays.includes(id))
    const leavingIds = await listNewlyDeleted(pull, service.tableName, takenOver)
    for (const row of takenOver) if (ofDays.includes(row.id) && leavingIds.includes(row.id)) leaving.set(row.id, row)
    if (service.deletesFirst) await receiveDeletions(pull, service, deleted.splice(0))
  }

  const received = new Set(idsOf(news))
  for (const [place, group] of groups.entries()) {
    const opened = await followMergedFolders(pull, service, await openings[place]!)
    const arriving = listOpened(opened)
    let twins = await findSame(arriving)
    if (await service.makeRoom?.(pull, service, arriving, twins)) twins = await findSame(arriving)
    const ofDays = (await service.listOfDays?.(pull, service, group)) ?? []
    const ids = [...new Set([...idsOf(group), ...twins.values(), ...ofDays])]
    const stillMerged = await listStillMerged(pull, service, arriving, states)

    const mergedInto = await service.indexedDB.writes.inTurn(pull.vaultId, ids, async () => {
      const decide = async (held: Held, index: number) => {
        const row = group[index]
        if (!row) return leaving.has(held.id) ? depart(service, held, leaving.get(held.id)) : unchanged(held, {})
        const arrived = opened[index] ?? null
        if (stillMerged.has(row.id)) return unchanged(held, { revision: revisionOf(row), owed: [] })
        const arrival = arrive(pull, service, held, revisionOf(row), arrived)
        return service.settle?.(pull, held, arrival, arrived) ?? arrival
      }
      const arrivals = await Promise.all((await readHeld(pull, service, ids)).map(decide))
      await service.joinDays?.(pull, arrivals)
      joinTwins(arrivals, twins, idsOf(takenOver))
      await service.beforeStoring?.(pull, arrivals)
      await storeArrivals(pull, service, arrivals)
      return listMerged(arrivals)
    })
    await service.afterStoring?.(pull, mergedInto)
    for (const id of mergedInto.values()) received.add(id)
    pull.loadReporter.progress(group.length)
  }
  deleted.push(...takenOver)
  if (news.length > 0) await service.onRemoteFetch?.([...received])
}

function listOpened(rows: (OpenedRow | null)[]): SyncedRecord[] {
  return rows.flatMap(row => row?.opened ?? [])
}

function arrive(pull: Pull, service: SyncableService, known: Held, revision: number, row: OpenedRow | null): Arrival {
  const { stored, state } = known
  const isReplaced = stored && row && service.prevails?.(stored, row.opened, state)
  const held = isReplaced
    ? { ...known, edit: undefined, state: { table: state.table, key: state.key, revision } }
    : known
  const replaced = replaceRestored(pull, service, held, revision, row)
  if (replaced) return replaced
  // A refused row is noted as known, so that the next change here can replace it.
  if (!row || service.takes?.(held.stored, row.opened) === false) return unchanged(held, { revision })

  const lastPush = lastPushOf(pull.syncContext, service.tableName)
  const opened = withoutUnprovedSharing(pull, held, row)
  const { owed: fields, ...resolution } = resolveRow(service, withoutBase(held, opened), opened, lastPush)
  const owed = row.movedBy ? [...(fields ?? []), row.movedBy] : fields
  return {
    ...held,
    ...resolution,
    row,
    state: {
      ...held.state,
      ...{ revision, isSealed: row.isProved, owed },
      ...{ row: keptRow(service, row.sealed), sentRow: undefined },
      hasJoinedDay: owed && held.state.hasJoinedDay,
      ...(!owed && { lost: undefined }),
    },
  }
}

/**
 * The ids of records that were merged into others here, and in which nobody has written since. Another device has only
 * moved them before it heard of that.
 */
async function listStillMerged(
  { database }: Pull,
  { tableName }: SyncableService,
  rows: SyncedRecord[],
  states: ReadonlyMap<string, CloudState>,
): Promise<Set<string>> {
  const isUnchanged = ({ id, updatedAt }: SyncedRecord) => timeOf(updatedAt) <= timeOf(states.get(id)?.deletedState)
  const ids = idsOf(rows.filter(row => states.get(row.id)?.mergedInto && isUnchanged(row)))
  const mergedInto = await readMerged(database, tableName, ids)
  const table = database.table<SyncedRecord>(tableName)
  const present = new Set(idsOf(await table.getExisting([...ids, ...mergedInto.values()])))
  return new Set(ids.filter(id => !present.has(id) && present.has(mergedInto.get(id) ?? '')))
}

/**
 * Pages that are published are stored in the clear at the backend. Only a row with the account's proof can make one so,
 * never the backend alone.
 */
function withoutUnprovedSharing({ context }: Pull, { stored }: Held, { opened, isProved }: OpenedRow): SyncedRecord {
  if (isProved || !opened['sharingUuid'] || !context.$deviceService.keys.isEncryptionUnlocked) return opened
  return { ...opened, sharingUuid: stored?.['sharingUuid'] ?? null }
}

function revisionOf(row: SyncedRecord): number {
  return Number(row['revision'])
}
