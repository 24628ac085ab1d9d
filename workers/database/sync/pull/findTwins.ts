import { groupBy } from 'lodash-es'
import { bytesToBase64 } from '@/shared/bytes'
import { plainWords } from '@/shared/pageHtml/plainWords'
import type { Image } from '@/shared/records'
import { areStrange } from '@/shared/vaultFolder'
import { isFromFile } from '../../base/byBirth'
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
 * The file of a page can be here before the page itself: somebody has copied the vault's folder to this device, or has pulled
 * it with git. Then that file is a page with an id of its own by now. It is the page that arrives if
 * - it has the name and place of that,
 * - it has not been sent yet: what the cloud has as two stays two, but for one file that both devices have got,
 * - it began as a file here, or elsewhere while this device knew nothing of it, and
 * - their texts are alike (`areStrange`).
 *
 * So what somebody begins in velnor is none of the pages that this device has had before.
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
  const present = paths.length > 0 ? await repository.listByFilepath(pull.vaultId, paths) : []
  // One that was sent, and got no answer, comes in the same pull.
  const holders = present.filter(({ id }) => !comingIds.includes(id))
  if (holders.length === 0) return new Map()
  const states = await readCloudStates(pull.database, tableName, idsOf([...holders, ...rows]))
  const known = new Set(idsOf(await repository.listByIds(pull.vaultId, idsOf(rows))))
  const twins = new Map<string, string>()
  for (const holder of holders) {
    const row = byPath.get(pathOf(holder))!
    if (isInCloud(states.get(holder.id)) && (known.has(row.id) || !areOneFile(row, holder))) continue
    // A state stays when a page is deleted.
    if (!isFromFile(holder) && (!isFromFile(row) || known.has(row.id) || states.has(row.id))) continue
    const [page, file] = isFromFile(holder) ? [row, holder] : [holder, row]
    if (!areStrange(bodyOf(page, 'content'), bodyOf(file, 'content'))) twins.set(row.id, holder.id)
  }
  return twins
}

/**
 * Another sync program has brought a new file to both devices, and each has sent a page of it. As two pages they would have two
 * files, which that program brings to both devices again, and so on without end.
 */
function areOneFile(...pages: [SyncedRecord, SyncedRecord]): boolean {
  if (!pages.every(isFromFile)) return false
  const [words, others] = pages.map(page => plainWords(bodyOf(page, 'content')))
  return words === others
}

/**
 * Two pictures are one if their bytes and names are the same and one of them began as a file. The number in "sun 1.png" does
 * not count, since each device numbers its own files. If both pictures stayed, the files of their pages would differ.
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
    const free = namesakes.filter(image => !taken.has(image.id) && [row, image].some(isFromFile))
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

/**
 * Two devices can make a folder of one name before they hear of each other. Then both are one, as their directories would be
 * (`isSameFolder`). A folder that is known here without a name counts as new, since people name it after they have made it.
 * One that comes in the same pull is left out: it may have got another name.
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
      const isSameAs = (folder: SyncedRecord) =>
        isBeside(folder, row) &&
        isSameFolder(folder, row, {
          isKnown: isInCloud(states.get(folder.id)),
          hasOneDirectory: Boolean(path) && pathOf(folder) === path && [folder, row].some(isFromFile),
        })
      const same = siblings.find(isSameAs)
      return same ? [[row.id, same.id]] : []
    }),
  )
}
