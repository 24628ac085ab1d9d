import type { FolderEntry } from '@/shared/vaultFolder'
import type { KnownOwners } from './fileOwners'
import type { ImportTools } from './ImportTools'
import { readStoredFiles } from './StoredFiles'

/**
 * Moves files to the trash whose records were deleted while the vault did not have its folder. One in which somebody has
 * written since stays, and becomes a page again. Answers the entries that are left.
 */
export async function trashDeleted(
  { context, vault }: ImportTools,
  entries: FolderEntry[],
  { files, deletedIds }: KnownOwners,
): Promise<FolderEntry[]> {
  const stored = await readStoredFiles(context, vault.id)
  const deleted = new Map([...deletedIds].map(id => [files.get(id)!.filepath, files.get(id)!]))
  const isUnchanged = ({ filepath, updatedAt = '' }: FolderEntry) =>
    Date.parse(updatedAt) === Date.parse(deleted.get(filepath)?.updatedAt ?? '')
  const isLeft = ({ filepath }: FolderEntry) =>
    deleted.has(filepath) && !stored.pages.has(filepath) && !stored.folders.has(filepath)
  const going = entries.filter(entry => isLeft(entry) && (entry.isDirectory || isUnchanged(entry)))
  if (going.length === 0) return entries

  const paths = going.flatMap(({ filepath, isFile }) => (isFile ? filepath : []))
  for (const { filepath, isDirectory } of going) {
    // What else lies in a directory stays, and the directory with it.
    if (isDirectory)
      await context.invoke('deviceService', 'project:delete', { vaultId: vault.id, filepath, files: paths })
    else await context.invoke('deviceService', 'entity:delete', { vaultId: vault.id, filepath })
  }
  return entries.filter(entry => !going.includes(entry))
}
