import { FileType } from '@/shared/constants'
import { folderOf, lastSegment, type FolderEntry, type Separator } from '@/shared/vaultFolder'
import type { ImportTools } from './ImportTools'
import { pairAlike } from './pairAlike'
import type { StoredFiles, StoredPage } from './StoredFiles'

/**
 * Finds files and folders that were moved while nobody watched, or by a program that writes them anew, such as git. Example:
 * "Trip.md" is gone and "Travel/Trip.md" is new, with the same modification time to the millisecond: that is a move.
 * Among several files with the same time, the name tells which is which. Where no time is the same, the texts tell.
 * Answers the new entries by the old paths. Those that only the text has told say so (`isKnownByText`).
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

  const moves = new Map<string, FolderEntry>()
  const addFrom = async (pair: (pages: StoredPage[], files: FolderEntry[]) => Pairs | Promise<Pairs>) => {
    const found = new Set(moves.values())
    const pairs = await pair(
      missing.filter(page => !moves.has(page.filepath)),
      newFiles.filter(entry => !found.has(entry)),
    )
    for (const [from, to] of pairs) moves.set(from, to)
  }
  const timeAndName = ({ updatedAt, filepath }: Timed) => `${timeOf(updatedAt)} ${lastSegment(filepath, sep)}`
  await addFrom((pages, files) => pairUp(pages, files, timeAndName))
  await addFrom((pages, files) => pairUp(pages, files, ({ updatedAt }) => `${timeOf(updatedAt)}`))
  await addFrom(async (pages, files) => {
    const alike = await pairAlike(tools, pages, files)
    return new Map([...alike].map(([from, entry]) => [from, { ...entry, isKnownByText: true }]))
  })
  return new Map([...findFolderMoves(moves, entries, stored, sep), ...moves])
}

type Pairs = Map<string, FolderEntry>
type Timed = Pick<FolderEntry, 'filepath' | 'updatedAt'>

/** Pairs missing pages with new files that have the same key. A key that several pages or files share pairs nothing. */
function pairUp(pages: StoredPage[], files: FolderEntry[], keyOf: (file: Timed) => string): Map<string, FolderEntry> {
  const pagesByKey = groupBy(pages, keyOf)
  const pairs = new Map<string, FolderEntry>()
  for (const [key, [file, ...otherFiles]] of groupBy(files, keyOf)) {
    const [page, ...otherPages] = pagesByKey.get(key) ?? []
    if (page && file && !otherPages.length && !otherFiles.length) pairs.set(page.filepath, file)
  }
  return pairs
}

/** A folder counts as moved when it is gone and one of its pages has moved to a new folder. */
function findFolderMoves(
  moves: Map<string, FolderEntry>,
  entries: FolderEntry[],
  stored: StoredFiles,
  sep: Separator,
): Map<string, FolderEntry> {
  const folders = new Map(entries.filter(entry => entry.isDirectory).map(entry => [entry.filepath, entry]))
  const folderMoves = new Map<string, FolderEntry>()
  const found = new Set<FolderEntry>()
  for (const [oldPath, { dir, isKnownByText }] of moves) {
    const oldFolder = folderOf(oldPath, sep)
    const newFolder = stored.folders.has(dir) ? undefined : folders.get(dir)
    const isGone = stored.folders.has(oldFolder) && !folders.has(oldFolder)
    if (!newFolder || !isGone || folderMoves.has(oldFolder) || found.has(newFolder)) continue
    folderMoves.set(oldFolder, isKnownByText ? { ...newFolder, isKnownByText } : newFolder)
    found.add(newFolder)
  }
  return folderMoves
}

function groupBy<Item>(items: Item[], keyOf: (item: Item) => string): Map<string, Item[]> {
  const groups = new Map<string, Item[]>()
  for (const item of items) {
    const key = keyOf(item)
    const group = groups.get(key)
    if (group) group.push(item)
    else groups.set(key, [item])
  }
  return groups
}

function timeOf(text = ''): number {
  return Date.parse(text)
}
