import type { FolderEntry } from '@/shared/vaultFolder'
import { OWED_WRITES, placesOf, type OwedWrite } from '../base/files/owedWrites'
import type { ImportTools } from './ImportTools'
import type { StoredFiles } from './StoredFiles'

/**
 * Leaves out files and folders that are still to be moved or deleted, because their record was renamed or deleted.
 * Example: the page "Trip" is called "Rome" by now, but its file is still "Trip.md". That is no new page.
 *
 * To be called after `stored` was read. A file that follows its record before this call is no longer there when the
 * import wants to read it.
 */
export async function withoutLeftFiles(
  { context, vault }: ImportTools,
  entries: FolderEntry[],
  stored: StoredFiles,
): Promise<FolderEntry[]> {
  const owed = await context.$deviceService.Documents.database(vault.id).table<OwedWrite>(OWED_WRITES).list()
  const isStored = (path: string) => stored.pages.has(path) || stored.folders.has(path)
  const formerPaths = new Set(owed.flatMap(placesOf))
  const folders = owed
    .filter(({ table }) => table === context.$deviceService.Projects.tableName)
    .flatMap(placesOf)
    .flatMap(path => (isStored(path) ? [] : path + context.$config.sep))
  const isLeft = (path: string) => formerPaths.has(path) || folders.some(folder => path.startsWith(folder))
  return entries.filter(({ filepath }) => isStored(filepath) || !isLeft(filepath))
}
