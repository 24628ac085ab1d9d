import { groupBy, partition } from 'lodash-es'
import { lastSegment, type FolderEntry } from '@/shared/vaultFolder'
import { idsOf } from '../base/Fields'
import type { ImportTools } from './ImportTools'
import { readLastComparison } from './lastComparison'
import { readPages } from './readPages'
import { readStoredFiles, type StoredPage } from './StoredFiles'

/**
 * Pairs pages whose files are missing with new files that have the same text, and the same modification time to the
 * millisecond. Among several such files, the name tells which is which. Where the page's folder is gone too, a file that is new
 * since the last comparison may be a copy of another page with that time and text, and is no pair. Answers the files by the
 * pages' paths.
 */
export async function pairTimed(
  tools: ImportTools,
  pages: StoredPage[],
  files: FolderEntry[],
  isFolderGone: (page: StoredPage) => boolean,
): Promise<Map<string, FolderEntry>> {
  const { context, vault } = tools
  const entries = new Map(withTimesOf(pages, files).map(entry => [entry.filepath, entry]))
  const timedPages = withTimesOf([...entries.values()], pages)
  const read = await readPages(
    tools,
    [...entries.values()].map(entry => ({ entry, id: entry.id, parentId: null })),
  )
  const keys = await readKeys(tools, timedPages)
  for (const { page, file } of read) keys.set(page.entry.filepath, keyOf(page.entry, file.content))

  const pairs = new Map<string, FolderEntry>()
  const left = new Set(keys.keys())
  for (const nameOf of [(path: string) => lastSegment(path, context.$config.sep), () => '']) {
    for (const paths of Object.values(groupBy([...left], path => `${nameOf(path)} ${keys.get(path)}`))) {
      const [[to, ...otherFiles], [from, ...otherPages]] = partition(paths, path => entries.has(path))
      if (!to || !from || otherFiles.length > 0 || otherPages.length > 0) continue
      pairs.set(from, entries.get(to)!)
      for (const path of paths) left.delete(path)
    }
  }

  // One folder that was deleted, and another that was copied with its times, look like a move. Only then the texts of other
  // pages are read: where all files have one time, as after `git clone`, that takes seconds.
  const lastComparison = await readLastComparison(context.$deviceService.vaultDatabases.require(vault.id))
  const isNew = ({ changedAt = 0 }: FolderEntry) => changedAt > lastComparison
  const doubtful = timedPages.filter(
    page => isFolderGone(page) && pairs.has(page.filepath) && isNew(pairs.get(page.filepath)!),
  )
  if (doubtful.length === 0) return pairs
  const { pages: present } = await readStoredFiles(context, vault.id)
  for (const { filepath } of pages) present.delete(filepath)
  const copied = new Set((await readKeys(tools, withTimesOf(doubtful, [...present.values()]))).values())
  for (const { filepath } of doubtful) if (copied.has(keys.get(filepath)!)) pairs.delete(filepath)
  return pairs
}

/** By their paths. */
async function readKeys({ context, vault }: ImportTools, pages: StoredPage[]): Promise<Map<string, string>> {
  const stored = await context.$deviceService.Documents.listByIds(vault.id, idsOf(pages))
  return new Map(stored.map(page => [page.filepath ?? '', keyOf(page, page.mdContent)]))
}

function keyOf(file: Timed, text = ''): string {
  return `${timeOf(file)} ${text}`
}

type Timed = Pick<FolderEntry, 'updatedAt'>

function withTimesOf<File extends Timed>(others: Timed[], files: File[]): File[] {
  const times = new Set(others.map(timeOf))
  return files.filter(file => times.has(timeOf(file)))
}

function timeOf({ updatedAt = '' }: Timed): number {
  return Date.parse(updatedAt)
}
