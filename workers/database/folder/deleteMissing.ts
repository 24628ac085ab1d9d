import { isEqual } from 'lodash-es'
import type { FolderEntry } from '@/shared/vaultFolder'
import { idsOf } from '../base/Fields'
import type { ImportTools } from './ImportTools'
import { inLanes } from './Lanes'
import { findStoredFiles, StoredFiles, type StoredFolder } from './StoredFiles'

/** Deletes the records whose files are gone from a listed folder. */
export async function deleteMissing(tools: ImportTools, stored: StoredFiles, entries: FolderEntry[]): Promise<void> {
  await deleteRecords(tools, findMissing(tools, stored, entries))
}

/** The folder has come to another place, and can lack files for other reasons than that somebody deleted them. */
export async function writeMissing(tools: ImportTools, stored: StoredFiles, entries: FolderEntry[]): Promise<void> {
  const { Projects, Documents } = tools.context.$deviceService
  const { pages, folders } = findMissing(tools, stored, entries)
  await Projects.rewrite(tools.vault.id, idsOf([...folders.values()]))
  await Documents.rewrite(tools.vault.id, idsOf([...pages.values()]))
}

function findMissing(tools: ImportTools, stored: StoredFiles, entries: FolderEntry[]): StoredFiles {
  // Another program can have put a file in place of a folder, or the other way round.
  const listed = new Map(entries.map(entry => [entry.filepath, entry.isDirectory]))
  const { sep } = tools.context.$config
  // What lies in a folder that cannot be read is not missing.
  const closed = entries.filter(({ failure }) => failure).map(({ filepath }) => filepath + sep)
  const isMissing = (path: string, isDirectory: boolean) =>
    listed.get(path) !== isDirectory && !closed.some(folder => path.startsWith(folder))
  const missing = new StoredFiles()
  for (const [path, page] of stored.pages) if (isMissing(path, false)) missing.pages.set(path, page)
  for (const [path, folder] of stored.folders) if (isMissing(path, true)) missing.folders.set(path, folder)
  return missing
}

/**
 * Deletes records whose files are gone, after a last look at each. A file may be back, or may not have been written
 * yet, or its whole disk may have been unplugged a moment ago.
 */
export async function deleteRecords(tools: ImportTools, { pages, folders }: StoredFiles): Promise<void> {
  const { context, vault, loader, reporter } = tools
  const { Documents, Projects } = context.$deviceService
  if (!pages.size && !folders.size) return
  const owedBefore = await listOwedPaths(tools)
  const gone = new Set<string>()
  await inLanes([...pages.keys(), ...folders.keys()], 8, async path => {
    if (!(await (folders.has(path) ? loader.isDir(path) : loader.isFile(path)))) gone.add(path)
  })
  if (!gone.size || !(await loader.vaultExists(vault))) return

  const owed = [...owedBefore, ...(await listOwedPaths(tools))]
  const now = await findStoredFiles(context, vault.id, gone)
  const { sep } = context.$config
  // A folder in which something is still to be written stays too.
  const isOwed = (path: string) =>
    owed.some(own => path === own || path.startsWith(own + sep) || own.startsWith(path + sep))
  const isGone = (path: string) => gone.has(path) && !isOwed(path)
  // A page that was moved or saved since then stays: its file was looked for at the old path, or before it was written.
  const gonePages = [...pages.values()].filter(
    page => isGone(page.filepath) && isEqual(page, now.pages.get(page.filepath)),
  )
  const goneFolders = [...folders.values()].filter(
    ({ id, filepath }) => isGone(filepath) && now.folders.get(filepath)?.id === id,
  )
  reporter.increaseTotal(gonePages.length + goneFolders.length)
  await Documents.writes.deleteLost(vault.id, gonePages)
  if (goneFolders.length)
    await Projects.deleteBulk(vault.id, await withoutNeeded(tools, goneFolders), { writeToDevice: false })
  reporter.progress(gonePages.length + goneFolders.length)
}

/** Leaves out folders that are there again or will be in a moment, because a page in them was saved just now. */
async function withoutNeeded(tools: ImportTools, folders: StoredFolder[]): Promise<StoredFolder[]> {
  const owed = await listOwedPaths(tools)
  const areThere = await Promise.all(folders.map(({ filepath }) => tools.loader.isDir(filepath)))
  const { sep } = tools.context.$config
  return folders.filter(({ filepath }, index) => !areThere[index] && !owed.some(own => own.startsWith(filepath + sep)))
}

/** The paths of pages and folders whose files may still have to be written there. */
async function listOwedPaths({ context, vault }: ImportTools): Promise<string[]> {
  const { Documents, Projects } = context.$deviceService
  const pages = await Documents.table(vault.id).getExisting([...(await Documents.files.listOwed(vault.id))])
  const folders = await Projects.table(vault.id).getExisting([...(await Projects.files.listOwed(vault.id))])
  return [...pages, ...folders].flatMap(({ filepath }) => filepath ?? [])
}
