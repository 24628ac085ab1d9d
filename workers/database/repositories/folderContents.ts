import type { Image, Vault } from '@/shared/records'
import type { CommonFields } from '../base/Fields'
import { OWED_WRITES, placesOf, type OwedWrite } from '../base/files/owedWrites'
import type { WorkerContext } from '../context'

/**
 * Empties a directory that is about to be deleted: files that pages elsewhere own or show are moved beside these pages.
 * False when one of them could not be moved. `goneIds` are the pages that are deleted as well.
 */
export async function clearDirectory(
  context: WorkerContext,
  vault: Vault,
  path: string,
  goneIds: ReadonlySet<string> = new Set(),
): Promise<boolean> {
  const { Documents, Images } = context.$deviceService
  const folder = path + context.$config.sep
  await Promise.all([Documents.files.settleAll(vault.id), Images.files.settleAll(vault.id)])

  const inside = (await Images.list(vault.id)).filter(({ filepath }) => filepath?.startsWith(folder))
  await Images.moveBesidePages(vault.id, await findNewOwners(context, vault.id, inside, goneIds))
  return !(await hasFilesInside(context, vault.id, folder, goneIds))
}

/**
 * The images that are still needed, each with the page to which it belongs from now on: its own page, or else another
 * one that shows or names it.
 */
async function findNewOwners(
  { $deviceService: { Documents } }: WorkerContext,
  vaultId: string,
  images: Image[],
  goneIds: ReadonlySet<string>,
): Promise<Image[]> {
  const needing = await Documents.links.listNeeding(vaultId, images)
  const pageIds = images.flatMap(({ id, entityId }) => [entityId, ...needing.get(id)!]).filter(id => !goneIds.has(id))
  const pages = await Documents.table(vaultId).getExisting([...new Set(pageIds)])
  const isArchived = new Map(pages.map(({ id, archived = false }) => [id, archived]))
  return images.flatMap(image => {
    const staying = [image.entityId, ...needing.get(image.id)!].filter(id => isArchived.has(id))
    // People empty the archive. A picture must not go with it while another page needs it.
    const owner = staying.find(id => !isArchived.get(id)) ?? staying[0]
    return owner ? { ...image, entityId: owner } : []
  })
}

/**
 * The paths of everything that stays when these folders and pages are deleted, also those at which a file still lies
 * that is about to be moved away.
 */
export async function listPathsInUse(
  { $deviceService }: WorkerContext,
  vaultId: string,
  goneFolderIds: ReadonlySet<string>,
  goneIds: ReadonlySet<string> = new Set(),
): Promise<string[]> {
  const { Projects, Documents, Images } = $deviceService
  const pagePaths = (await Documents.table(vaultId).listIndexed('filepath')).filter(
    ({ key }) => !goneIds.has(key as string),
  )
  const pageIds = new Set((await Documents.table(vaultId).listKeys()).filter(id => !goneIds.has(id as string)))
  const folders = (await Projects.table(vaultId).list()).filter(({ id }) => !goneFolderIds.has(id))
  const images = (await Images.table(vaultId).list()).filter(({ entityId }) => pageIds.has(entityId))
  const imageIds = new Set(images.map(({ id }) => id))

  const owed = await Documents.database(vaultId).table<OwedWrite>(OWED_WRITES).list()
  const leaving = owed.filter(({ table, recordId }) =>
    table === Images.tableName ? imageIds.has(recordId) : table === Documents.tableName && pageIds.has(recordId),
  )
  return [
    ...pagePaths.map(({ value }) => value as string),
    ...[...folders, ...images].flatMap(({ filepath }) => filepath ?? []),
    ...leaving.flatMap(placesOf),
  ]
}

/** The files in a directory whose records are deleted, or have no path any more. Only these may be deleted with it. */
export async function listGivenUp(
  { $deviceService }: WorkerContext,
  vaultId: string,
  folder: string,
): Promise<string[]> {
  const { Documents, Images } = $deviceService
  const owed = await Documents.database(vaultId).table<OwedWrite>(OWED_WRITES).list()
  const lists = [Documents.tableName, Images.tableName].map(async tableName => {
    const own = owed.filter(row => row.table === tableName && placesOf(row).some(path => path.startsWith(folder)))
    const table = Documents.database(vaultId).table<CommonFields & { id: string }>(tableName)
    const records = await table.getExisting(own.map(({ recordId }) => recordId))
    const placed = new Set(records.flatMap(({ id, filepath }) => (filepath ? id : [])))
    return own.filter(({ recordId }) => !placed.has(recordId)).flatMap(placesOf)
  })
  return (await Promise.all(lists)).flat()
}

/** Whether the directory still holds the file of a page or an image that belongs elsewhere by now. */
async function hasFilesInside(
  context: WorkerContext,
  vaultId: string,
  folder: string,
  goneIds: ReadonlySet<string>,
): Promise<boolean> {
  const { Documents, Images } = context.$deviceService
  const owed = await Documents.database(vaultId).table<OwedWrite>(OWED_WRITES).list()
  const inside = owed.filter(({ onDisk }) => (onDisk as { filepath?: string } | null)?.filepath?.startsWith(folder))
  for (const { table, recordId } of inside) {
    const image = table === Images.tableName ? await Images.table(vaultId).get(recordId) : null
    if (image && !goneIds.has(image.entityId)) return true
    const isPage = table === Documents.tableName && !goneIds.has(recordId)
    if (isPage && (await Documents.table(vaultId).get(recordId))) return true
  }
  return false
}
