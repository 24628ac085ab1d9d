import type { FolderEntry } from '@/shared/vaultFolder'
import { OWED_WRITES, placesOf, type OwedWrite } from '../base/files/owedWrites'
import type { ImportTools } from './ImportTools'
import type { StoredFiles } from './StoredFiles'

/**
 * Files and folders whose records have moved on, or are deleted, and that have yet to follow are nothing new. To be asked
 * after `stored` was read: what has followed by then is no longer there to be read.
 */
export async function withoutLeftFiles(
  { context, vault }: ImportTools,
  entries: FolderEntry[],
  stored: StoredFiles,
): Promise<FolderEntry[]> {
  const owed = await context.$deviceService.Documents.database(vault.id).table<OwedWrite>(OWED_WRITES).list()
  const isStored = (path: string) => stored.pages.has(path) || stored.folders.has(path)
  const places = new Set(owed.flatMap(placesOf))
  const folders = owed
    .filter(({ table }) => table === context.$deviceService.Projects.tableName)
    .flatMap(placesOf)
    .flatMap(path => (isStored(path) ? [] : path + context.$config.sep))
  const isLeft = (path: string) => places.has(path) || folders.some(folder => path.startsWith(folder))
  return entries.filter(({ filepath }) => isStored(filepath) || !isLeft(filepath))
}
