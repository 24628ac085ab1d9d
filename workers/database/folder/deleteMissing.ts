import type { FolderEntry } from '@/shared/vaultFolder'
import type { ImportTools } from './ImportTools'
import { inLanes } from './Lanes'
import { StoredFiles } from './StoredFiles'

/** Deletes the records whose files are gone from a listed folder. */
export async function deleteMissing(tools: ImportTools, stored: StoredFiles, entries: FolderEntry[]): Promise<void> {
  const listed = new Set(entries.map(entry => entry.filepath))
  const { sep } = tools.context.$config
  // Nobody knows what lies in a folder that cannot be read.
  const closed = entries.filter(({ failure }) => failure).map(({ filepath }) => filepath + sep)
  const isMissing = (path: string) => !listed.has(path) && !closed.some(folder => path.startsWith(folder))
  const missing = new StoredFiles()
  for (const [path, page] of stored.pages) if (isMissing(path)) missing.pages.set(path, page)
  for (const [path, folder] of stored.folders) if (isMissing(path)) missing.folders.set(path, folder)
  await deleteRecords(tools, missing)
}

/** A last look before: a file may be back, may not be written yet, or its disk may just have gone. */
export async function deleteRecords(tools: ImportTools, { pages, folders }: StoredFiles): Promise<void> {
  const { context, vault, loader, reporter } = tools
  const { Documents, Projects } = context.$deviceService
  const gone = new Set<string>()
  await inLanes([...pages.keys(), ...folders.keys()], 8, async path => {
    if (!(await loader.exists(path))) gone.add(path)
  })
  if (!gone.size || !(await loader.vaultExists(vault))) return

  const owed = new Set([...(await Documents.files.listOwed(vault.id)), ...(await Projects.files.listOwed(vault.id))])
  const isGone = ({ id, filepath }: { id: string; filepath: string }) => gone.has(filepath) && !owed.has(id)
  const gonePages = [...pages.values()].filter(isGone)
  const goneFolders = [...folders.values()].filter(isGone)
  reporter.increaseTotal(gonePages.length + goneFolders.length)
  if (gonePages.length) await Documents.deleteBulk(vault.id, gonePages, { writeToDevice: false })
  if (goneFolders.length) await Projects.deleteBulk(vault.id, goneFolders, { writeToDevice: false })
  reporter.progress(gonePages.length + goneFolders.length)
}
