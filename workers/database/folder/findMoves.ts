import { FileType } from '@/shared/constants'
import { folderOf, type FolderEntry, type Separator } from '@/shared/vaultFolder'
import type { ImportTools } from './ImportTools'
import { pairAlike } from './pairAlike'
import { pairTimed } from './pairTimed'
import type { StoredFiles, StoredPage } from './StoredFiles'

/**
 * Finds files and folders that were moved while nobody watched, or by a program that writes them anew, such as git. Example:
 * "Trip.md" is gone and "Travel/Trip.md" is new, with the same time and text: that is a move. Where no time is the same, the
 * texts alone tell. Answers the new entries by the old paths. Those that only the text has told say so (`isKnownByText`).
 */
export async function findMoves(
  tools: ImportTools,
  entries: FolderEntry[],
  stored: StoredFiles,
): Promise<Map<string, FolderEntry>> {
  const { sep } = tools.context.$config
  const listed = new Set(entries.map(entry => entry.filepath))
  const missing = [...stored.pages.values()].filter(page => !listed.has(page.filepath))
  const isNew = ({ filetype, filepath }: FolderEntry) => filetype === FileType.MARKDOWN && !stored.pages.has(filepath)
  const newFiles = missing.length ? entries.filter(isNew) : []

  const isFolderGone = ({ filepath }: StoredPage) => {
    const folder = folderOf(filepath, sep)
    return stored.folders.has(folder) && !listed.has(folder)
  }
  const moves = await pairTimed(tools, missing, newFiles, isFolderGone)
  const found = new Set(moves.values())
  const alike = await pairAlike(
    tools,
    missing.filter(page => !moves.has(page.filepath)),
    newFiles.filter(entry => !found.has(entry)),
  )
  for (const [from, entry] of alike) moves.set(from, { ...entry, isKnownByText: true })
  return new Map([...findFolderMoves(moves, entries, stored, sep), ...moves])
}

/** A folder counts as moved when it is gone and one of its pages or folders has moved to a new folder. */
function findFolderMoves(
  moves: Map<string, FolderEntry>,
  entries: FolderEntry[],
  stored: StoredFiles,
  sep: Separator,
): Map<string, FolderEntry> {
  const folders = new Map(entries.filter(entry => entry.isDirectory).map(entry => [entry.filepath, entry]))
  const folderMoves = new Map<string, FolderEntry>()
  const found = new Set<FolderEntry>()
  // Those of folders join while this runs, for the folders around them.
  const known = new Map(moves)
  for (const [oldPath, { dir, isKnownByText }] of known) {
    const oldFolder = folderOf(oldPath, sep)
    const newFolder = stored.folders.has(dir) ? undefined : folders.get(dir)
    const isGone = stored.folders.has(oldFolder) && !folders.has(oldFolder)
    if (!newFolder || !isGone || folderMoves.has(oldFolder) || found.has(newFolder)) continue
    const move = isKnownByText ? { ...newFolder, isKnownByText } : newFolder
    folderMoves.set(oldFolder, move)
    known.set(oldFolder, move)
    found.add(newFolder)
  }
  return folderMoves
}
