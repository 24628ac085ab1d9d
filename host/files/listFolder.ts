import { lstatSync, type Stats } from 'node:fs'
import { lstat, readdir, stat } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { FileType } from '@/shared/constants'
import { compareNames } from '@/shared/names/compareNames'
import { createFileId, FOLDER_CONFIG_FILE, isClosedName, resolveFileType, type FolderEntry } from '@/shared/vaultFolder'
import { describeFailure, isMissing } from './FileError'
import { fileTimes, readStoredFile } from './readVaultFile'
import { isTemporaryFile } from './replaceFile'

/** Null when the file is gone by now. */
type Status = Stats | Error | null

/** The distance between two neighbours, so that others fit between them. */
export const ORDER_STEP = 500

/** Milliseconds for which reading one folder may block the host. */
const LONGEST_TURN = 5

export function isPassedOver(name: string): boolean {
  return isClosedName(name) || isTemporaryFile(name)
}

/**
 * Lists everything below a folder: its entries by name, then the contents of each sub-folder in turn. `onEntry` is also
 * called for entries that are left out.
 */
export async function listRecursive(
  folder: { id: string | null; filepath: string },
  onEntry: (path: string, stats: Stats) => void = () => {},
): Promise<FolderEntry[]> {
  const names = (await readdir(folder.filepath)).sort(compareNames)
  const paths = names.map(name => join(folder.filepath, name))
  const stats = await statAll(paths)

  const entries: FolderEntry[] = []
  const contents: Promise<FolderEntry[]>[] = []
  for (const [index, name] of names.entries()) {
    const [path, status] = [paths[index]!, stats[index]]
    if (status instanceof Error) {
      if (!isPassedOver(name)) entries.push({ ...toEntry(path, null), failure: describeFailure(status) })
      continue
    }
    if (status) onEntry(path, status)
    if (!status || isPassedOver(name)) continue
    if (status.isSymbolicLink() && (await seemsUseful(path))) entries.push({ ...toEntry(path, status), isLink: true })
    if (!status.isFile() && !status.isDirectory()) continue

    const entry = toEntry(path, status)
    // An order of 0 would count as none.
    entries.push(Object.assign(entry, { parentId: folder.id, order: (index + 1) * ORDER_STEP }))
    if (status.isDirectory()) contents.push(listFolder(entry, onEntry))
  }
  return entries.concat(...(await Promise.all(contents)))
}

/**
 * Links are not followed: they may lead out of the vault, or in circles. Those that a person would miss are listed: pages,
 * pictures and folders.
 */
async function seemsUseful(link: string): Promise<boolean> {
  const { base, ext } = parse(link)
  if (base.startsWith('.')) return false
  const target = await stat(link).catch(() => null)
  const type = resolveFileType(ext)
  return target?.isDirectory() || type === FileType.MARKDOWN || type === FileType.ATTACHMENT
}

/**
 * Lists a sub-folder and adds its settings to its entry. If it cannot be read, the rest of the list is still complete.
 */
async function listFolder(entry: FolderEntry, onEntry: (path: string, stats: Stats) => void): Promise<FolderEntry[]> {
  const [contents, configured] = await Promise.allSettled([listRecursive(entry, onEntry), addConfiguration(entry)])
  if (contents.status === 'rejected') {
    if (!isMissing(contents.reason)) entry.failure = describeFailure(contents.reason)
    return []
  }
  if (configured.status === 'fulfilled') {
    Object.assign(entry, configured.value)
    return contents.value
  }
  const path = join(entry.filepath, FOLDER_CONFIG_FILE)
  const config = { ...toEntry(path, null), failure: describeFailure(configured.reason) }
  return [config, ...contents.value.filter(({ filepath }) => filepath !== path)]
}

/** One level, without hidden entries. */
export async function listVisible(folder: { id: string; filepath: string }): Promise<FolderEntry[]> {
  const names = (await readdir(folder.filepath)).filter(name => !name.startsWith('.'))
  const entries = await Promise.all(names.map(name => parseFilepath(join(folder.filepath, name))))
  return entries.map(entry => ({ ...entry, parentId: folder.id }))
}

export async function parseFilepath(path: string): Promise<FolderEntry> {
  const entry = toEntry(path, await lstat(path))
  return addConfiguration(entry).catch(() => entry)
}

/** Of a deleted file there are no `stats`, so the caller has to say whether it was a directory. */
export function toEntry(
  filepath: string,
  status: Stats | null,
  isDirectory = status?.isDirectory() ?? false,
): FolderEntry {
  const { dir, base, name, ext } = parse(filepath)
  return {
    id: createFileId(),
    filepath,
    dir,
    name: isDirectory ? base : name,
    ext: isDirectory ? '' : ext,
    parentId: null,
    filetype: resolveFileType(isDirectory ? '' : ext),
    isFile: status?.isFile() ?? !isDirectory,
    isDirectory,
    ...(status && { ...fileTimes(status), changedAt: Math.floor(status.ctimeMs), size: status.size }),
  }
}

/** A folder's own settings lie in a file inside it. */
export async function addConfiguration(entry: FolderEntry): Promise<FolderEntry> {
  if (!entry.isDirectory) return entry
  try {
    const { metadata } = await readStoredFile(join(entry.filepath, FOLDER_CONFIG_FILE))
    const properties = metadata ?? {}
    return { ...entry, properties, ...(typeof properties.icon === 'string' && { icon: properties.icon }) }
  } catch (error) {
    if (isMissing(error)) return entry
    throw error
  }
}

/**
 * Reads the status of many files. Right after their folder was read the system has them in memory, and reading them
 * synchronously is several times as fast. On a slow disk that would block the host, so what is left after a few
 * milliseconds is read asynchronously.
 */
async function statAll(paths: string[]): Promise<Status[]> {
  const stats: Status[] = []
  const end = performance.now() + LONGEST_TURN
  while (stats.length < paths.length && performance.now() < end) stats.push(statNow(paths[stats.length]!))
  const rest = paths.slice(stats.length).map(path => lstat(path).catch(toStatus))
  return stats.concat(await Promise.all(rest))
}

function statNow(path: string): Status {
  try {
    return lstatSync(path)
  } catch (error) {
    return toStatus(error)
  }
}

function toStatus(error: unknown): Status {
  return error instanceof Error && !isMissing(error) ? error : null
}
