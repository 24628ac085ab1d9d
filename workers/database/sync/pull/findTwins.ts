import { bytesToBase64 } from '@/shared/bytes'
import type { Image } from '@/shared/records'
import { areStrange, readFileIdTime } from '@/shared/vaultFolder'
import { bodyOf, idsOf, isSame, pathOf } from '../../base/Fields'
import { isSameFolder } from '../../base/isSameFolder'
import { completeSettings } from '../../base/settings'
import { isInCloud, readCloudStates } from '../protocol/cloudStates'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Pull } from './Arrival'
import { readNames } from './readNames'

/** By the id of an arriving record: that of the stored one that is the same. */
export type Twins = ReadonlyMap<string, string>

/**
 * A page is its id. But its file can be here before the page itself: somebody has copied or unpacked the folder, or has
 * pulled it with git. Then the file has become a page of its own, which lies where the arriving one belongs. Or it is the
 * arriving one that began as a file, on another device. Whoever makes a second page of one name in velnor gives its file a
 * number.
 */
export async function findSamePages(
  pull: Pull,
  service: SyncableService,
  rows: SyncedRecord[],
  comingIds: string[],
): Promise<Twins> {
  const { indexedDB: repository } = service
  if (!repository.shouldWrite(pull.vaultId, completeSettings())) return new Map()
  const namesOf = await readNames(pull, service)
  const pairs = await findHolders(pull, repository, rows, comingIds, row => namesOf(row)?.next().value)
  const areOne = ([row, page]: [SyncedRecord, SyncedRecord]) =>
    beganAsFile(row, page) && !areStrange(bodyOf(row, 'content'), bodyOf(page, 'content'))
  return new Map(pairs.filter(areOne).map(([row, page]) => [row.id, page.id]))
}

/**
 * Of pictures the bytes tell. Where each device had one of two equal ones in "sun.png" and the other in "sun 1.png", the
 * files of their pages would differ.
 */
export async function findSameImages(
  pull: Pull,
  { indexedDB: repository }: SyncableService,
  rows: SyncedRecord[],
  comingIds: string[],
): Promise<Twins> {
  const { context, vaultId } = pull
  const { Images, ImageData } = context.$deviceService
  if (!repository.shouldWrite(vaultId, completeSettings())) return new Map()
  const paths = new Map<string, string | null>()
  for (const row of rows) paths.set(row.id, await Images.pathElsewhere(vaultId, row as unknown as Image))
  const twins = new Map<string, string>()
  for (const [row, image] of await findHolders(pull, repository, rows, comingIds, ({ id }) => paths.get(id))) {
    const bytes = await ImageData.fetchImageFromRemote(row as unknown as Image)
    const known = await Images.bytes.read(vaultId, image.id)
    if (bytes && known === (typeof bytes === 'string' ? bytes : bytesToBase64(bytes))) twins.set(row.id, image.id)
  }
  return twins
}

/**
 * For rows that are new here or get another place: the records that lie there. One that comes in the same pull (`comingIds`)
 * may just have left that place to the other.
 */
async function findHolders(
  { vaultId }: Pull,
  repository: SyncableService['indexedDB'],
  rows: SyncedRecord[],
  comingIds: string[],
  pathOfRow: (row: SyncedRecord) => string | null | undefined,
): Promise<[SyncedRecord, SyncedRecord][]> {
  const byPath = new Map(rows.map(row => [pathOfRow(row), row]))
  const paths = [...byPath.keys()].filter(path => typeof path === 'string')
  const holders = paths.length > 0 ? await repository.listByFilepath(vaultId, paths) : []
  return holders.flatMap(holder => (comingIds.includes(holder.id) ? [] : [[byPath.get(pathOf(holder))!, holder]]))
}

function beganAsFile(...records: SyncedRecord[]): boolean {
  return records.some(({ id }) => readFileIdTime(id) !== null)
}

/**
 * Two devices can make a folder of one name before they hear of each other. Then it is one, as its directory would be. It
 * has no name at first, and may have come so. A folder that comes in the same pull may just have left that name to the other.
 */
export async function findSameFolders(
  pull: Pull,
  service: SyncableService,
  rows: SyncedRecord[],
  comingIds: string[],
): Promise<Twins> {
  const { vaultId, database } = pull
  const { indexedDB: repository, tableName } = service
  const stored = await repository.listByIds(vaultId, idsOf(rows))
  const known = new Set(idsOf(stored.filter(folder => folder['name'])))
  const news = rows.filter(({ id }) => !known.has(id))
  if (news.length === 0) return new Map()
  const coming = new Set(comingIds)
  const isBeside = (folder: SyncedRecord, row: SyncedRecord) => isSame(folder['parentId'], row['parentId'])
  const mayBeSame = (folder: SyncedRecord) => !coming.has(folder.id) && news.some(row => isBeside(folder, row))
  const siblings = await repository.list(vaultId, undefined, mayBeSame)
  const states = await readCloudStates(database, tableName, idsOf(siblings))
  const namesOf = await readNames(pull, service)
  return new Map(
    news.flatMap(row => {
      const path = namesOf(row)?.next().value
      // The directory of the second "Trip" can have become a folder "Trip 1" elsewhere.
      const isOneDirectory = (folder: SyncedRecord) =>
        Boolean(path) &&
        pathOf(folder) === path &&
        beganAsFile(folder, row) &&
        ![folder, row].some(one => one['sharingUuid'])
      const isSameAs = (folder: SyncedRecord) =>
        isBeside(folder, row) && (isOneDirectory(folder) || isSameFolder(folder, row, isInCloud(states.get(folder.id))))
      const same = siblings.find(isSameAs)
      return same ? [[row.id, same.id]] : []
    }),
  )
}
