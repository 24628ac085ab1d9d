import type { Folder, StoredDocument } from '@/shared/records'
import { attachmentPathBase, folderOf, pathCandidates, type FolderEntry, type Separator } from '@/shared/vaultFolder'
import { idsOf } from '../base/Fields'
import { parentsFirst } from '../repositories/folderTree'
import type { KnownOwners } from './fileOwners'
import type { ImportTools } from './ImportTools'
import { convertTexts, readPages, type ReadPage } from './readPages'
import { fromDevice } from '../base/saveOptions'
import { readStoredFiles } from './StoredFiles'
import { updatePages } from './updatePages'

/** Files and folders that belong to no record yet. */
interface FreeFiles {
  /** By the ids of the records that had them before (`FileOwner`). */
  owned: Map<string, FolderEntry>
  /** The others, by their paths. */
  named: Map<string, FolderEntry>
}

/**
 * Gives records that have no file the one that they had before, wherever it lies, and else the one which lies where
 * theirs would. A lost database that came back from the cloud needs this, and a vault that has its folder again: imported
 * as new files, every page would be there twice.
 *
 * Whoever calls this has to write all records into the folder afterwards. If a file is deleted before that, its page
 * must get a new one and not be deleted as well.
 */
export async function adoptFiles(tools: ImportTools, entries: FolderEntry[], { files }: KnownOwners): Promise<void> {
  const { context, vault } = tools
  const { Projects, Documents } = context.$deviceService
  const { pages, folders } = await readStoredFiles(context, vault.id)
  const isComplete =
    (await Documents.table(vault.id).count()) === pages.size &&
    (await Projects.table(vault.id).count()) === folders.size
  if (isComplete) return

  const named = new Map(entries.flatMap(entry => (entry.failure ? [] : [[entry.filepath, entry]])))
  for (const path of [...pages.keys(), ...folders.keys()]) named.delete(path)
  const owned = new Map<string, FolderEntry>()
  for (const { id, filepath } of files.values()) {
    const entry = named.get(filepath)
    if (entry) owned.set(id, entry)
    named.delete(filepath)
  }
  const free = { owned, named }
  await adoptFolders(tools, free)
  await adoptPages(tools, free)
  await adoptImages(tools, free)
}

async function adoptFolders({ context, vault }: ImportTools, free: FreeFiles): Promise<void> {
  const { Projects } = context.$deviceService
  // Parents first, since a folder's path is made from that of its parent.
  for (const siblings of parentsFirst(await Projects.list(vault.id))) {
    const adopted: Pick<Folder, 'id' | 'filepath'>[] = []
    for (const folder of siblings.filter(({ filepath }) => !filepath)) {
      const base = await Projects.createFilepathBase(null, folder, true, vault)
      const [entry] = listFree(free, folder.id, base, folder.name, '', context.$config.sep)
      if (!entry?.isDirectory) continue
      free.named.delete(entry.filepath)
      adopted.push({ id: folder.id, filepath: entry.filepath })
    }
    await Projects.saveBulk(vault.id, adopted, fromDevice)
  }
}

async function adoptPages(tools: ImportTools, free: FreeFiles): Promise<void> {
  const { context, vault } = tools
  const { Documents } = context.$deviceService
  const waiting = (await Documents.list(vault.id)).filter(({ filepath }) => !filepath)
  const matches: { page: StoredDocument; entry: FolderEntry }[] = []
  // Two pages named "Trip" have the files "Trip.md" and "Trip 1.md". The modification times tell which is whose. Where
  // they do not, any of them will do.
  for (const mustBeAsOld of [true, false]) {
    for (const page of waiting) {
      if (matches.some(one => one.page === page)) continue
      const base = await Documents.createFilepathBase(null, page, true, vault)
      const files = listFree(free, page.id, base, page.title, '.md', context.$config.sep)
      const entry = files.find(one => !mustBeAsOld || timeOf(one) === timeOf(page))
      if (!entry) continue
      free.named.delete(entry.filepath)
      matches.push({ page, entry })
    }
  }
  const { formerPlaces } = context.$deviceService.vaultDatabases.require(vault.id)
  for (const { page, entry } of matches) formerPlaces.adopt(page.id, entry)
  const pages = new Map(matches.map(({ page }) => [page.id, page]))
  const files = matches.map(({ page, entry }) => ({ id: page.id, entry, parentId: page.projectId ?? null }))
  const read = await readPages(tools, files)
  const isLater = ({ page: { id, entry } }: ReadPage) => timeOf(entry) > timeOf(pages.get(id)!)
  await keepFormerTexts(
    tools,
    read.filter(one => timeOf(one.page.entry) < timeOf(pages.get(one.page.id)!)),
    pages,
  )
  const adopted = read.map(one => ({
    id: one.page.id,
    filepath: one.page.entry.filepath,
    ...(!isLater(one) && { mdContent: one.file.content }),
  }))
  await Documents.saveBulk(vault.id, adopted, fromDevice)
  await updatePages(
    tools,
    read.filter(isLater).map(({ page }) => page),
  )
}

/**
 * Pages are written over their older files afterwards. Nobody knows whether a page has what another program wrote in
 * its file, so the text of the file is kept as a version of the page.
 */
async function keepFormerTexts(
  tools: ImportTools,
  read: ReadPage[],
  pages: ReadonlyMap<string, StoredDocument>,
): Promise<void> {
  const { Versions } = tools.context.$deviceService
  const other = read.filter(({ page, file }) => file.content.trim() && pages.get(page.id)!.mdContent !== file.content)
  if (other.length === 0) return
  const { html } = await convertTexts(tools, other)
  for (const [index, { page }] of other.entries()) {
    const former = { ...pages.get(page.id)!, content: html[index] ?? '' }
    await Versions.addVersion(tools.vault.id, Versions.createVersion(tools.vault.id, former), true)
  }
}

async function adoptImages({ context, vault }: ImportTools, free: FreeFiles): Promise<void> {
  const { Images, Documents } = context.$deviceService
  const { sep } = context.$config
  const waiting = (await Images.list(vault.id)).filter(({ filepath }) => !filepath)
  const pages = await Documents.table(vault.id).getExisting([...new Set(waiting.map(({ entityId }) => entityId))])
  const pagePaths = new Map(idsOf(pages).map((id, index) => [id, pages[index]!.filepath]))
  const adopted = waiting.flatMap(({ id, name, ext, entityId }) => {
    const pagePath = pagePaths.get(entityId)
    if (!pagePath) return []
    const base = attachmentPathBase({ name, ext }, pagePath, { vaultPath: vault.filepath ?? '', sep })
    const [entry] = listFree(free, id, base, name, ext ? `.${ext}` : '', sep)
    if (!entry?.isFile) return []
    free.named.delete(entry.filepath)
    return { id, filepath: entry.filepath, isOnDisk: true }
  })
  await Images.saveBulk(vault.id, adopted, fromDevice)
}

/**
 * The file that a record had before, or those that one of this name may have: "Trip.md", "Trip 1.md" and so on. Of these
 * the first is the one with exactly this name, which a person can have chosen although not every system allows it.
 */
function listFree(
  free: FreeFiles,
  id: string,
  base: string | null,
  name: string,
  extension: string,
  sep: Separator,
): FolderEntry[] {
  const owned = free.owned.get(id)
  if (owned || !base) return owned ? [owned] : []
  const named: FolderEntry[] = []
  const own = free.named.get(folderOf(base, sep) + sep + name + extension)
  if (own) named.push(own)
  let misses = 0
  for (const path of pathCandidates(base, extension, sep)) {
    const entry = free.named.get(path)
    if (entry && entry !== own) named.push(entry)
    // Numbers can be missing in between, for example those of files that have their records already.
    if (!entry && ++misses > MOST_MISSES) return named
  }
  return named
}

const MOST_MISSES = 20

function timeOf({ updatedAt }: { updatedAt?: string }): number {
  return Date.parse(updatedAt ?? '')
}
