import type { Image, Vault } from '@/shared/records'
import type { CommonFields } from '../base/Fields'
import { OWED_WRITES, placesOf, type OwedWrite } from '../base/files/owedWrites'
import type { WorkerContext } from '../context'

/**
 * What lies in a directory that is about to go, and belongs to pages elsewhere or is shown there, moves to them. False when
 * something of theirs could not be moved. `goneIds` are the pages that go as well.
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
  await Images.moveBesidePages(vault.id, await findHeirs(context, vault.id, inside, goneIds))
  return !(await hasFilesInside(context, vault.id, folder, goneIds))
}

/** Of these images the ones that are still needed, each with the page to which it belongs from now on. */
async function findHeirs(
  { $deviceService: { Documents } }: WorkerContext,
  vaultId: string,
  images: Image[],
  goneIds: ReadonlySet<string>,
): Promise<Image[]> {
  const showing = await Documents.links.listShowing(
    vaultId,
    images.map(({ id }) => id),
  )
  const pageIds = images.flatMap(({ id, entityId }) => [entityId, ...showing.get(id)!]).filter(id => !goneIds.has(id))
  const staying = new Set((await Documents.table(vaultId).getExisting([...new Set(pageIds)])).map(({ id }) => id))
  return images.flatMap(image => {
    const heir = [image.entityId, ...showing.get(image.id)!].find(id => staying.has(id))
    return heir ? { ...image, entityId: heir } : []
  })
}

/** Where anything lies, or has yet to leave, that stays when these folders and pages go. */
export async function listPlacesInUse(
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

/** The files in a directory whose records have given them up. Only these may go with it. */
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

/** A page or an image that is stored elsewhere, and whose file is still on its way out. */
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
