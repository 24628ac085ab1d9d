import { FileType } from '@/shared/constants'
import type { FolderEntry } from '@/shared/vaultFolder'
import type { StoredFiles, StoredFolder, StoredPage } from './StoredFiles'

/** A page file with what is known of its page. */
export interface PageFile {
  entry: FolderEntry
  id: string
  /** The folder that holds the page. */
  parentId: string | null
  stored?: StoredPage
}

export interface FolderFile {
  entry: FolderEntry
  id: string
  parentId: string | null
  stored?: StoredFolder
}

export interface FolderChanges {
  pages: PageFile[]
  folders: FolderFile[]
  attachments: FolderEntry[]
  /** Files that the application has no use for. */
  unsupported: FolderEntry[]
}

/** A file system may round times, some down to the last even second. */
const LATER = 1000
const EARLIER = 2000

/** What an import has to do about these entries. Files that `isUnchanged` tells to be as they were are left alone. */
export function findChanges(
  entries: FolderEntry[],
  stored: StoredFiles,
  isUnchanged: (stored: StoredPage, entry: FolderEntry) => boolean = () => false,
): FolderChanges {
  const folderIds = findFolderIds(entries, stored)
  const parentOf = (entry: FolderEntry) => folderIds.get(entry.dir) ?? null
  const files = entries.filter(entry => !entry.isDirectory)

  return {
    folders: entries.flatMap(entry => {
      const known = stored.folders.get(entry.filepath)
      if (!entry.isDirectory || (known && !bringsSettings(entry, known))) return []
      return { entry, id: known?.id ?? entry.id, parentId: parentOf(entry), stored: known }
    }),
    pages: files.flatMap(entry => {
      const known = stored.pages.get(entry.filepath)
      if (entry.filetype !== FileType.MARKDOWN || (known && isUnchanged(known, entry))) return []
      return { entry, id: known?.id ?? entry.id, parentId: parentOf(entry), stored: known }
    }),
    attachments: files.filter(entry => entry.filetype === FileType.ATTACHMENT),
    unsupported: files.filter(entry => entry.filetype === FileType.UNSUPPORTED && !entry.name.startsWith('.')),
  }
}

/**
 * By the time of the file, for a whole folder of which nobody knows what happened to it. An earlier time is that of an
 * older version which someone has put back, unless our own write is still owed.
 */
export function isAsStored({ updatedAt }: StoredPage, entry: FolderEntry, isOwed = false): boolean {
  const difference = Date.parse(entry.updatedAt ?? '') - Date.parse(updatedAt)
  return difference <= LATER && (isOwed || difference >= -EARLIER)
}

function findFolderIds(entries: FolderEntry[], stored: StoredFiles): Map<string, string> {
  const ids = new Map(entries.filter(entry => entry.isDirectory).map(entry => [entry.filepath, entry.id]))
  for (const [path, folder] of stored.folders) ids.set(path, folder.id)
  return ids
}

/** The settings of a stored folder count more than its file, unless it has none. */
function bringsSettings({ properties }: FolderEntry, stored: StoredFolder): boolean {
  return hasKeys(properties) && !hasKeys(stored.properties)
}

function hasKeys(mapping: object | null | undefined): boolean {
  return Boolean(mapping && Object.keys(mapping).length)
}
