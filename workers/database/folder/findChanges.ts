import { FileType } from '@/shared/constants'
import { isInArchive, type FolderEntry } from '@/shared/vaultFolder'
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
  unreadable: FolderEntry[]
}

/**
 * Sorts the listed files and folders by what an import has to do with them. Pages whose files are unchanged, as
 * `isUnchanged` tells, are left out.
 */
export function findChanges(
  listed: FolderEntry[],
  stored: StoredFiles,
  isUnchanged: (stored: StoredPage, entry: FolderEntry) => boolean = () => false,
): FolderChanges {
  const entries = listed.filter(entry => !entry.failure && !isArchivedFolder(entry))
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
    unreadable: listed.filter(({ failure }) => failure),
    attachments: files.filter(entry => entry.filetype === FileType.ATTACHMENT),
    unsupported: files.filter(entry => entry.filetype === FileType.UNSUPPORTED && !entry.name.startsWith('.')),
  }
}

/**
 * Tells by its times alone whether a file is unchanged, when nobody has watched the folder. The application gives each
 * file the time of its page, to the millisecond. On a disk that rounds times the file is read once more, and the page
 * gets the rounded time.
 */
export function isAsStored({ updatedAt }: StoredPage, entry: FolderEntry, lastComparison = Infinity): boolean {
  return Date.parse(entry.updatedAt ?? '') === Date.parse(updatedAt) && (entry.changedAt ?? 0) <= lastComparison
}

/** The archive has pages, but no folders. */
export function isArchivedFolder({ isDirectory, filepath }: FolderEntry): boolean {
  return isDirectory && isInArchive(filepath)
}

function findFolderIds(entries: FolderEntry[], stored: StoredFiles): Map<string, string> {
  const ids = new Map(entries.filter(entry => entry.isDirectory).map(entry => [entry.filepath, entry.id]))
  for (const [path, folder] of stored.folders) ids.set(path, folder.id)
  return ids
}

/** The settings of a stored folder count more than those in its file, unless it has none. */
function bringsSettings({ properties }: FolderEntry, stored: StoredFolder): boolean {
  return hasKeys(properties) && !hasKeys(stored.properties)
}

function hasKeys(mapping: object | null | undefined): boolean {
  return Boolean(mapping && Object.keys(mapping).length)
}
