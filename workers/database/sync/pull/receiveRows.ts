import { chunk, partition, remove } from 'lodash-es'
import { idsOf, timeOf } from '../../base/Fields'
import { makeGood, readCloudStates, readMerged, type CloudState } from '../protocol/cloudStates'
import { lastPushOf } from '../protocol/SyncContext'
import { keptRow } from '../services/recordFields'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import { readOrigins, replaceRestored, withCommonRow, withoutDeletedAgain } from './afterBackup'
import { readHeld, unchanged, type Arrival, type Held, type Pull } from './Arrival'
import { chooseBytes } from './chooseBytes'
import { followMergedPages, moveAttachments } from './followMergedPages'
import { followMergedFolders } from './followMergedFolders'
import { followMergedImages, showMergedImages } from './followMergedImages'
import { dayOf, listPagesOfDays, mergeDailyDocs, readDayTemplate } from './mergeDailyDocs'
import { decryptIncomingData, type OpenedRow } from './decryptIncomingData'
import { findTwins } from './findTwins'
import { joinTwins, listMerged, moveContents } from './joinTwins'
import { makeRoom } from './makeRoom'
import { receiveDeletions } from './receiveDeletions'
import { resolveRow } from './resolveRow'
import { storeArrivals } from './storeArrivals'

const SEALED_AT_ONCE = 125

/**
 * Brings rows of the cloud into their table. Most of what a pull fetches, this device has written or had before. Of what
 * is `deleted`, pages go before new ones arrive: they free their file names, and do not take part in merging a day.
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
  const { formerPlaces } = pull.context.$deviceService.vaultDatabases.getVaultDatabase(pull.vaultId) ?? {}
  // Asked before it is noted that the pages will have these times.
  const isMirrored = ({ id, updatedAt }: SyncedRecord) => formerPlaces?.holderAt(Date.parse(String(updatedAt))) === id
  const mirrored = new Set(idsOf(news.filter(isMirrored)))
  formerPlaces?.expect(service.tableName, news)

  // Many or long rows are decrypted in another thread while earlier ones are stored.
  const groups = [...inOrder(service, news, states)].flatMap(rows => {
    // Moved folders are stored one by one, since the path of each is made from that of its parent.
    if (service.tableName === 'projects' && rows.some(({ id }) => states.has(id))) return chunk(rows, 1)
    return rows[0]?.['sealProof'] ? chunk(rows, SEALED_AT_ONCE) : [rows]
  })
  const openings = groups.map(group => decryptIncomingData(pull, service, group, states))
  void Promise.allSettled(openings)

  // The file of a deleted record may be that of an arriving one by now, and must not go to the trash.
  let takenOver: SyncedRecord[] = []
  if (deleted.length > 0) {
    const arriving = (await Promise.all(openings)).flat().flatMap(row => row?.opened ?? [])
    const twinIds = idsOf([...(await findTwins(pull, service, arriving)).values()].flat())
    takenOver = remove(deleted, ({ id }) => twinIds.includes(id))
    if (service.tableName === 'documents') await receiveDeletions(pull, service, deleted.splice(0))
  }

  const received = new Set(idsOf(news))
  for (const [place, group] of groups.entries()) {
    const opened = await followMergedFolders(pull, service, await openings[place]!)
    const arriving = opened.flatMap(row => row?.opened ?? [])
    let twins = await findTwins(pull, service, arriving, idsOf(news))
    if (await makeRoom(pull, service, arriving, twins)) twins = await findTwins(pull, service, arriving)
    const others = [...idsOf([...twins.values()].flat()), ...(await listPagesOfDays(pull, service, group))]
    const ids = [...new Set([...idsOf(group), ...others])]
    const stillMerged = await listStillMerged(pull, service, arriving, states)
    const origins = await readOrigins(pull, service, idsOf(group), states)

    const mergedInto = await service.indexedDB.writes.inTurn(pull.vaultId, ids, async () => {
      const known = await readHeld(pull, service, ids)
      const decide = async (held: Held, index: number) => {
        const row = group[index]
        if (!row) return unchanged(held, {})
        const arrived = opened[index] ?? null
        if (stillMerged.has(row.id)) return unchanged(held, { revision: revisionOf(row), owed: [] })
        const known = { ...held, origins: origins.get(row.id), isMirrored: mirrored.has(row.id) }
        const arrival = arrive(pull, service, known, revisionOf(row), arrived)
        return service.tableName === 'images' ? chooseBytes(pull, held, arrival, arrived) : arrival
      }
      const arrivals = await Promise.all(known.map(decide))
      if (service.tableName === 'documents')
        mergeDailyDocs(arrivals, arriving.some(dayOf) ? await readDayTemplate(pull) : '')
      joinTwins(arrivals, twins, idsOf(takenOver))
      const mergedInto = listMerged(arrivals)
      if (service.tableName === 'projects') await moveContents(pull, arrivals)
      if (service.tableName === 'documents') await moveAttachments(pull, mergedInto)
      await followMergedPages(pull, service, arrivals)
      await showMergedImages(pull, service, arrivals)
      await storeArrivals(pull, service, arrivals)
      return mergedInto
    })
    if (service.tableName === 'images') await followMergedImages(pull, mergedInto)
    for (const id of mergedInto.values()) received.add(id)
    pull.loadReporter.progress(group.length)
  }
  deleted.push(...takenOver)
  if (news.length > 0) await service.onRemoteFetch?.([...received])
}

function arrive(pull: Pull, service: SyncableService, known: Held, revision: number, row: OpenedRow | null): Arrival {
  const { stored, state } = known
  const isReplaced = stored && row && service.prevails?.(stored, row.opened)
  const held = isReplaced
    ? { ...known, edit: undefined, state: { table: state.table, key: state.key, revision } }
    : known
  const replaced = replaceRestored(pull, service, held, revision, row)
  if (replaced) return replaced
  // A refused row is noted as known, so that the next change here can replace it.
  if (!row || service.takes?.(held.stored, row.opened) === false) return unchanged(held, { revision })

  const lastPush = lastPushOf(pull.syncContext, service.tableName)
  const opened = withoutUnprovedSharing(pull, held, row)
  const { owed: fields, ...resolution } = resolveRow(service, withCommonRow(pull, held, revision), opened, lastPush)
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
      ...(!owed && makeGood(held.state)),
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

/**
 * Puts each parent before the folders in it, since their paths are made from its own. Where folders lie in each other,
 * one of them has to begin. Pages that are known here come before new ones, which may have got their former names.
 */
function* inOrder(
  { tableName }: SyncableService,
  rows: SyncedRecord[],
  known: ReadonlyMap<string, unknown>,
): Generator<SyncedRecord[]> {
  if (tableName === 'documents') {
    yield* partition(rows, ({ id }) => known.has(id)).filter(({ length }) => length > 0)
    return
  }
  for (let waiting = rows; waiting.length > 0;) {
    const ids = new Set<unknown>(tableName === 'projects' ? idsOf(waiting) : [])
    const free = waiting.filter(row => !ids.has(row['parentId']))
    const next = new Set(free.length > 0 ? free : waiting.slice(0, 1))
    yield [...next]
    waiting = waiting.filter(row => !next.has(row))
  }
}
