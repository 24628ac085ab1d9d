import { pick, sortBy, uniqBy } from 'lodash-es'
import { isNumberedName, readFileIdTime } from '@/shared/vaultFolder'
import { byBirth } from '../../base/byBirth'
import { bodyOf, idsOf, isSame, pathOf, timeOf } from '../../base/Fields'
import { isSameFolder, isSameRecord } from '../../base/sameRecord'
import { completeSettings } from '../../base/settings'
import { isInCloud, readCloudStates, readMerged } from '../protocol/cloudStates'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Pull } from './Arrival'
import { readNames } from './readNames'

export interface Twin extends SyncedRecord {
  /** Set when its file has left the place of the arriving record lately. That was the last that anybody wanted. */
  place?: Partial<SyncedRecord>
}

/** By the id of an arriving record: those that are the same, and stored or arriving too. */
export type Twins = ReadonlyMap<string, readonly Twin[]>

const placeFields = ['title', 'name', 'fileNumber', 'projectId', 'parentId', 'archived']

/**
 * Another program may mirror the folder of this device and that of another one. Then the file of a page can be here before
 * its row, and has become a page of its own. Answers the stored records whose file is that of an arriving one. `comingIds`
 * are all that this pull brings.
 */
export async function findTwins(
  pull: Pull,
  service: SyncableService,
  rows: SyncedRecord[],
  sameFolders: Twins = new Map(),
): Promise<Twins> {
  const { vaultId } = pull
  const { indexedDB: repository } = service
  if (!repository.shouldWrite(vaultId, completeSettings())) return sameFolders

  const namesOf = await readNames(pull, service)
  const paths = new Map<string, string>()
  for (const row of rows) {
    const path = namesOf(row)?.next().value
    if (path) paths.set(row.id, path)
  }
  const holders = await repository.listByFilepath(vaultId, [...new Set(paths.values())])
  const byPath = new Map(holders.map(holder => [pathOf(holder), holder]))
  const formerHolders = await listFormerHolders(pull, service, rows, paths)
  const twins = new Map<string, Twin[]>()
  for (const row of rows) {
    const path = paths.get(row.id)
    const holder = path ? byPath.get(path) : undefined
    const others = [...(formerHolders.get(row.id) ?? []), ...(sameFolders.get(row.id) ?? [])]
    // A file that became a page under each of its names can be like the first one alone.
    const isSame = holder && [row, ...others].some(record => isSameRecord(record, holder, 'path'))
    // Of the last one the file stays.
    const same = sortBy(uniqBy([...(isSame ? [holder] : []), ...others], 'id'), ({ id }) => id === holder?.id)
    if (same.length > 0) twins.set(row.id, same)
    // A device that has neither gets both at once.
    else if (path && !holder) byPath.set(path, row)
  }
  return twins
}

/**
 * Two devices can make a folder of one name before they hear of each other. Then it is one, as its directory would be. It
 * has no name at first, and may have come so. A folder that comes in the same pull may just have left that name to the other.
 */
export async function findSameFolders(
  { vaultId, database }: Pull,
  { indexedDB: repository, tableName }: SyncableService,
  rows: SyncedRecord[],
  comingIds: string[],
): Promise<Twins> {
  const stored = await repository.listByIds(vaultId, idsOf(rows))
  const known = new Set(idsOf(stored.filter(folder => folder['name'])))
  const news = rows.filter(({ id }) => !known.has(id))
  if (news.length === 0) return new Map()
  const coming = new Set(comingIds)
  const isBeside = (folder: SyncedRecord, row: SyncedRecord) => isSame(folder['parentId'], row['parentId'])
  const mayBeSame = (folder: SyncedRecord) => !coming.has(folder.id) && news.some(row => isBeside(folder, row))
  const siblings = await repository.list(vaultId, undefined, mayBeSame)
  const states = await readCloudStates(database, tableName, idsOf(siblings))
  return new Map(
    news.flatMap(row => {
      const isSameAs = (folder: SyncedRecord) =>
        isBeside(folder, row) && isSameFolder(folder, row, isInCloud(states.get(folder.id)))
      const same = siblings.find(isSameAs)
      return same ? [[row.id, [same]]] : []
    }),
  )
}

/**
 * For records that are new here: those whose file lay at their path until lately, or that began with the file of the
 * other, as its time tells. By now either can have any name and place.
 */
async function listFormerHolders(
  { vaultId, context, database }: Pull,
  { indexedDB: repository, tableName }: SyncableService,
  rows: SyncedRecord[],
  paths: ReadonlyMap<string, string>,
): Promise<Map<string, Twin[]>> {
  const { pathHistory } = context.$deviceService.vaultDatabases.require(vaultId)
  await pathHistory.ready()
  const known = rows.flatMap(row => {
    const byPath = pathHistory.holderOf(paths.get(row.id) ?? '', readFileIdTime(row.id) ?? 0)
    const times = [row.createdAt, row.updatedAt].map(timeOf)
    const time = times.find(time => ![undefined, row.id].includes(pathHistory.holderAt(time))) ?? 0
    const byTime = pathHistory.holderAt(time)
    return byPath || byTime ? { row, byPath, byTime, time } : []
  })
  if (known.length === 0) return new Map()
  const stored = new Set(
    idsOf(await database.table<SyncedRecord>(tableName).getExisting(known.map(({ row }) => row.id))),
  )
  const ids = known.flatMap(({ byPath = [], byTime = [] }) => [byPath, byTime].flat())
  const mergedInto = await readMerged(database, tableName, ids)
  const present = await repository.listByIds(vaultId, [...ids, ...mergedInto.values()])
  const holders = new Map(present.map(holder => [holder.id, holder]))
  const findHolder = (id: string) => holders.get(mergedInto.get(id) ?? id)
  return new Map(
    known.map(({ row, byPath = '', byTime = '', time }) => {
      const [former, ofTime] = [findHolder(byPath), findHolder(byTime)]
      const same = ofTime && isSameRecord(row, ofTime, { time }) ? ofTime : undefined
      const twins: Twin[] = []
      // Its file was here before this row, as another program had brought it from the device on which it was changed.
      if (stored.has(row.id)) return [row.id, same && byBirth(row, same) < 0 ? [{ ...same, place: {} }] : []]
      if (former && isSameRecord(row, former, 'formerPath')) twins.push({ ...former, place: placeOf(former, row) })
      if (same) {
        const [later, earlier] = timeOf(row.updatedAt) > timeOf(same.updatedAt) ? [row, same] : [same, row]
        twins.push({ ...same, place: placeOf(later, earlier) })
      }
      return [row.id, twins]
    }),
  )
}

/** A page that was made from the file "Trip 1.md" is called so, although that is the file of a page "Trip". */
function placeOf(record: SyncedRecord, other: SyncedRecord): Partial<SyncedRecord> {
  const [title, otherTitle] = [record, other].map(page => bodyOf(page, 'title')) as [string, string]
  return { ...pick(record, placeFields), ...(isNumberedName(title, otherTitle) && pick(other, 'title', 'fileNumber')) }
}
