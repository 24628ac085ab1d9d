import type { Vault } from '@/shared/records'
import { TRASH_FOLDER, type FolderEntry } from '@/shared/vaultFolder'
import { OWED_WRITES, type OwedWrite } from '../base/files/owedWrites'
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

/**
 * Whether something that stays lies in the directory, or has yet to leave it. To be asked while nothing changes its place:
 * since the directory was cleared, it or one around it may have moved, or somebody has put something into it.
 */
export async function isInUse(
  context: WorkerContext,
  vaultId: string,
  path: string,
  goneFolders: ReadonlySet<string>,
): Promise<boolean> {
  const { Projects, Documents, Images } = context.$deviceService
  const folder = path + context.$config.sep
  const folders = await Projects.table(vaultId).listByPrefix('filepath', folder)
  if (folders.some(({ id }) => !goneFolders.has(id))) return true
  if ((await Documents.table(vaultId).listByPrefix('filepath', folder)).length > 0) return true

  const images = (await Images.table(vaultId).list()).filter(({ filepath }) => filepath?.startsWith(folder))
  const pages = await Documents.table(vaultId).getExisting(images.map(({ entityId }) => entityId))
  return pages.length > 0 || hasFilesInside(context, vaultId, folder, new Set())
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
