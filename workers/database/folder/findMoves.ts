import { folderOf, type FolderEntry, type Separator } from '@/shared/vaultFolder'
import type { StoredFiles } from './StoredFiles'

/**
 * Files and folders that were moved while nobody watched, from their old paths to their new entries. A file keeps its
 * time when it is moved, and no two files that people write have the same one to the millisecond.
 */
export function findMoves(entries: FolderEntry[], stored: StoredFiles, sep: Separator): Map<string, FolderEntry> {
  const listed = new Set(entries.map(entry => entry.filepath))
  const newFiles = groupByTime(entries.filter(entry => entry.isFile && !stored.pages.has(entry.filepath)))
  const missing = [...stored.pages.values()].filter(page => !listed.has(page.filepath))
  const missingAt = groupByTime(missing)

  const moves = new Map<string, FolderEntry>()
  for (const page of missing) {
    const time = Date.parse(page.updatedAt)
    const [entry, ...others] = newFiles.get(time) ?? []
    if (entry && !others.length && missingAt.get(time)?.length === 1) moves.set(page.filepath, entry)
  }
  return new Map([...findFolderMoves(moves, entries, stored, sep), ...moves])
}

/** A folder has moved when its pages have. */
function findFolderMoves(
  moves: Map<string, FolderEntry>,
  entries: FolderEntry[],
  stored: StoredFiles,
  sep: Separator,
): Map<string, FolderEntry> {
  const listed = new Set(entries.map(entry => entry.filepath))
  const newFolders = new Map(
    entries
      .filter(entry => entry.isDirectory && !stored.folders.has(entry.filepath))
      .map(entry => [entry.filepath, entry]),
  )
  const folderMoves = new Map<string, FolderEntry>()
  for (const [oldPath, entry] of moves) {
    const oldFolder = folderOf(oldPath, sep)
    const newFolder = newFolders.get(entry.dir)
    if (!newFolder || listed.has(oldFolder) || !stored.folders.has(oldFolder) || folderMoves.has(oldFolder)) continue
    folderMoves.set(oldFolder, newFolder)
    newFolders.delete(entry.dir)
  }
  return folderMoves
}

function groupByTime<Timed extends { updatedAt?: string }>(items: Timed[]): Map<number, Timed[]> {
  const groups = new Map<number, Timed[]>()
  for (const item of items) {
    const time = Date.parse(item.updatedAt ?? '')
    const group = groups.get(time)
    if (group) group.push(item)
    else groups.set(time, [item])
  }
  return groups
}
