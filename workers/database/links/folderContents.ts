import type { Vault } from '@/shared/records'
import { TRASH_FOLDER, type FolderEntry } from '@/shared/vaultFolder'
import { OWED_WRITES, placesOf, type OwedWrite } from '../base/files/owedWrites'
import type { WorkerContext } from '../context'

/**
 * Before a directory goes to the system's trash: takes out what belongs to pages elsewhere. False when something of
 * theirs could not be moved. `goneIds` are the pages that go with the directory.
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
  const pages = await Documents.listByIds(
    vault.id,
    inside.map(({ entityId }) => entityId),
  )
  const pageIds = new Set(pages.flatMap(({ id }) => (goneIds.has(id) ? [] : id)))
  await Images.moveBesidePages(
    vault.id,
    inside.filter(({ entityId }) => pageIds.has(entityId)),
  )
  return !(await hasFilesInside(context, vault.id, folder, goneIds))
}

/** The same for a directory whose contents the user has not given up: everything in it moves to the archive. */
export async function archiveDirectory(context: WorkerContext, vault: Vault, path: string): Promise<boolean> {
  if (!(await clearDirectory(context, vault, path))) return false
  if (!(await context.invoke('deviceService', 'project:isDir', path)).payload) {
    return (await context.invoke('deviceService', 'vault:exists', vault)).payload
  }

  const directory = { id: null, filepath: path }
  const entries = (await context.invoke('deviceService', 'project:listRecursive', directory)).payload
  // Images that are still there were left by deleted pages, and hidden files are settings of this folder.
  // A page that was put there meanwhile moves with its record.
  const { Documents, Images } = context.$deviceService
  const pages = await Documents.table(vault.id).listByPrefix('filepath', path + context.$config.sep)
  const left = new Set([...(await Images.list(vault.id)), ...pages].map(({ filepath }) => filepath))
  const files = entries?.filter(({ isFile, name, filepath }) => isFile && !name.startsWith('.') && !left.has(filepath))
  for (const file of files ?? []) if (!(await moveToArchive(context, vault, file))) return false
  return entries !== null && !entries.some(({ failure, isDirectory }) => failure && isDirectory)
}

async function moveToArchive(context: WorkerContext, vault: Vault, file: FolderEntry): Promise<boolean> {
  const { Documents } = context.$deviceService
  const base = [vault.filepath, TRASH_FOLDER, file.name].join(context.$config.sep)
  const to = await Documents.getAvailableFilepath(base, undefined, Documents.paths(vault.id) ?? undefined, file.ext)
  const move = { vaultId: vault.id, from: file.filepath, to }
  return !(await context.invoke('deviceService', 'attachment:move', move)).payload.failure
}

/** Where anything lies, or has yet to leave, that stays when these folders go. */
export async function listPlacesInUse(
  { $deviceService }: WorkerContext,
  vaultId: string,
  goneFolderIds: ReadonlySet<string>,
): Promise<string[]> {
  const { Projects, Documents, Images } = $deviceService
  const pageIds = new Set(await Documents.table(vaultId).listKeys())
  const pagePaths = (await Documents.table(vaultId).listIndexed('filepath')).map(({ value }) => value as string)
  const folders = (await Projects.table(vaultId).list()).filter(({ id }) => !goneFolderIds.has(id))
  const images = (await Images.table(vaultId).list()).filter(({ entityId }) => pageIds.has(entityId))
  const imageIds = new Set(images.map(({ id }) => id))

  const owed = await Documents.database(vaultId).table<OwedWrite>(OWED_WRITES).list()
  const leaving = owed.filter(({ table, recordId }) =>
    table === Images.tableName ? imageIds.has(recordId) : table === Documents.tableName && pageIds.has(recordId),
  )
  return [
    ...pagePaths,
    ...[...folders, ...images].flatMap(({ filepath }) => filepath ?? []),
    ...leaving.flatMap(placesOf),
  ]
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
