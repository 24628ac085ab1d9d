import { partition, pick } from 'lodash-es'
import { bytesToBase64 } from '@/shared/bytes'
import type { Image } from '@/shared/records'
import { attachmentPathBase, lastSegment } from '@/shared/vaultFolder'
import { bodyOf, pathOf, timeOf } from '../../base/Fields'
import { hasOwnTime } from '../../base/hasOwnTime'
import { mayBeSameImage, timesOf } from '../../base/sameRecord'
import { completeSettings } from '../../base/settings'
import { readMerged } from '../protocol/cloudStates'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Pull } from './Arrival'
import type { Twin, Twins } from './findTwins'
import { findMergedPages } from './followMergedPages'

/**
 * Many files can have one time, as those of an archive do, and there each page can have its "1.png". So only images of one
 * page or place can be the same, and their bytes tell.
 */
export async function findSameImages(
  pull: Pull,
  { indexedDB: repository }: SyncableService,
  rows: SyncedRecord[],
): Promise<Twins> {
  const { context, vaultId } = pull
  if (!repository.shouldWrite(vaultId, completeSettings())) return new Map()
  const { sep } = context.$config
  const times = new Set(rows.flatMap(timesOf))
  const stored = await repository.list(vaultId, undefined, image => timesOf(image).some(time => times.has(time)))
  const fileNameOf = (image: SyncedRecord) => {
    const [name, ext] = [bodyOf(image, 'name'), bodyOf(image, 'ext')]
    return lastSegment(
      pathOf(image) ?? attachmentPathBase({ name, ext }, null, { vaultPath: '', sep }) + `.${ext}`,
      sep,
    )
  }
  const isNew = ({ id }: SyncedRecord) => !stored.some(image => image.id === id)
  const listIds = (field: string) => [...new Set([...rows, ...stored].map(image => bodyOf(image, field)))]
  const pages = await findMergedPages(pull, listIds('entityId'))
  const folders = await readMerged(pull.database, 'projects', listIds('folderId'))
  const follow = (id: string, mergedInto: ReadonlyMap<string, string>) => mergedInto.get(id) ?? id
  const pageOf = (image: SyncedRecord) => follow(bodyOf(image, 'entityId'), pages)
  const fileOf = (image: SyncedRecord) => `${follow(bodyOf(image, 'folderId'), folders)}/${fileNameOf(image)}`
  const areTogether = (image: SyncedRecord, other: SyncedRecord) =>
    pageOf(image) === pageOf(other) || fileOf(image) === fileOf(other)
  const isNamesake = (image: SyncedRecord, other: SyncedRecord) => fileNameOf(image) === fileNameOf(other)
  const twins = await Promise.all(
    rows.filter(isNew).map(async (row): Promise<[string, Twin[]][]> => {
      const alike = stored.filter(
        image => areTogether(image, row) && mayBeSameImage(image, row, isNamesake(image, row)),
      )
      const [namesakes, others] = partition(alike, image => isNamesake(image, row))
      const twin = await findSameBytes(pull, row, namesakes, others)
      if (!twin) return []
      // The later name counts. Where that is the arriving one, the file gets it too.
      const lead = timeOf(row.updatedAt) - timeOf(twin.updatedAt)
      const place = lead === 0 ? {} : pick(lead > 0 ? row : twin, 'name')
      const isFileRenamed = lead > 0 && fileNameOf(row) !== fileNameOf(twin)
      return [[row.id, [{ ...twin, place, ...(isFileRenamed && { filepath: null }) }]]]
    }),
  )
  return new Map(twins.flat())
}

async function findSameBytes(
  { context, vaultId }: Pull,
  row: SyncedRecord,
  namesakes: SyncedRecord[],
  others: SyncedRecord[],
): Promise<SyncedRecord | undefined> {
  const alike = [...namesakes, ...others]
  if (alike.length === 0) return undefined
  const { Images, ImageData } = context.$deviceService
  const fetched = await ImageData.fetchImageFromRemote(row as unknown as Image)
  // The cloud can have lost them.
  if (!fetched) return namesakes.length === 1 && hasOwnTime(timeOf(row.createdAt)) ? namesakes[0] : undefined
  const bytes = typeof fetched === 'string' ? fetched : bytesToBase64(fetched)
  const known = await Promise.all(alike.map(({ id }) => Images.bytes.read(vaultId, id)))
  // The file of one may have gone just after a page was read that names it.
  return alike[known.indexOf(bytes)] ?? alike[known.indexOf(null)]
}
