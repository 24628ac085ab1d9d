import { groupBy } from 'lodash-es'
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
 * arriving one that began as a file, on another device. What the cloud has as two stays two.
 */
export async function findSamePages(
  pull: Pull,
  service: SyncableService,
  rows: SyncedRecord[],
  comingIds: string[],
): Promise<Twins> {
  const { indexedDB: repository, tableName } = service
  if (!repository.shouldWrite(pull.vaultId, completeSettings())) return new Map()
  const namesOf = await readNames(pull, service)
  const byPath = new Map<unknown, SyncedRecord>(rows.map(row => [namesOf(row)?.next().value, row]))
  const paths = [...byPath.keys()].filter(path => typeof path === 'string')
  const holders = paths.length > 0 ? await repository.listByFilepath(pull.vaultId, paths) : []
  const states = await readCloudStates(pull.database, tableName, idsOf(holders))
  const twins = new Map<string, string>()
  for (const holder of holders) {
    // One that was sent without an answer comes in the same pull.
    if (isInCloud(states.get(holder.id)) || comingIds.includes(holder.id)) continue
    const row = byPath.get(pathOf(holder))!
    const [page, file] = beganAsFile(holder) ? [row, holder] : [holder, row]
    if (beganAsFile(file) && !areStrange(bodyOf(page, 'content'), bodyOf(file, 'content'))) twins.set(row.id, holder.id)
  }
  return twins
}

/**
 * Of pictures the bytes tell. Where each device had one of two equal ones in "sun.png" and the other in "sun 1.png", the
 * files of their pages would differ. Pasted ones all have one name, and only their device knows the numbers of their files.
 */
export async function findSameImages(
  { context, vaultId }: Pull,
  { indexedDB: repository }: SyncableService,
  rows: SyncedRecord[],
  comingIds: string[],
): Promise<Twins> {
  const { Images, ImageData } = context.$deviceService
  const twins = new Map<string, string>()
  if (rows.length === 0 || !repository.shouldWrite(vaultId, completeSettings())) return twins
  const images = groupBy(await repository.table(vaultId).list(), image => withoutNumber(pathOf(image)))
  const taken = new Set(comingIds)
  for (const row of rows) {
    const path = await Images.pathElsewhere(vaultId, row as unknown as Image)
    const namesakes = (path && images[withoutNumber(path)]) || []
    const free = namesakes.filter(image => !taken.has(image.id) && beganAsFile(row, image))
    const bytes = free.length > 0 && (await ImageData.fetchImageFromRemote(row as unknown as Image))
    if (!bytes) continue
    const data = typeof bytes === 'string' ? bytes : bytesToBase64(bytes)
    for (const { id } of free) {
      if ((await Images.bytes.read(vaultId, id)) !== data) continue
      twins.set(row.id, id)
      taken.add(id)
      break
    }
  }
  return twins
}

/** "image.png" for "image 1.png". */
function withoutNumber(path: string | null): string {
  return path?.replace(/ \d+(\.[^.]*)?$/, '$1') ?? ''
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
  const isSameAs = (folder: SyncedRecord, row: SyncedRecord) =>
    isBeside(folder, row) && isSameFolder(folder, row, isInCloud(states.get(folder.id)))
  return new Map(
    news.flatMap(row => {
      const same = siblings.find(folder => isSameAs(folder, row))
      return same ? [[row.id, same.id]] : []
    }),
  )
}
