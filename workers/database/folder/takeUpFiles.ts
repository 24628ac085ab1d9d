import type { Folder, StoredDocument } from '@/shared/records'
import { attachmentPathBase, folderOf, pathCandidates, type FolderEntry, type Separator } from '@/shared/vaultFolder'
import { idsOf } from '../base/Fields'
import { parentsFirst } from '../repositories/folderTree'
import type { ImportTools } from './ImportTools'
import { convertTexts, readPages, type ReadPage } from './readPages'
import { fromDevice } from './saveOptions'
import { readStoredFiles } from './StoredFiles'

/** By their paths, what no record has yet. */
type FreeFiles = Map<string, FolderEntry>

/**
 * Records without a file take up those that lie where theirs would. So it is when a lost database has come back from the
 * cloud, or a vault has its folder again: read in as new files, all would be there twice.
 * Whoever calls this writes all records afterwards: a file that goes meanwhile would take its record along.
 */
export async function takeUpFiles(tools: ImportTools, entries: FolderEntry[]): Promise<void> {
  const { context, vault } = tools
  const { Projects, Documents } = context.$deviceService
  const { pages, folders } = await readStoredFiles(context, vault.id)
  const isComplete =
    (await Documents.table(vault.id).count()) === pages.size &&
    (await Projects.table(vault.id).count()) === folders.size
  if (isComplete) return

  const free: FreeFiles = new Map(entries.flatMap(entry => (entry.failure ? [] : [[entry.filepath, entry]])))
  for (const path of [...pages.keys(), ...folders.keys()]) free.delete(path)
  await takeUpFolders(tools, free)
  await takeUpPages(tools, free)
  await takeUpImages(tools, free)
}

async function takeUpFolders({ context, vault }: ImportTools, free: FreeFiles): Promise<void> {
  const { Projects } = context.$deviceService
  // The path of each is made from that of its parent.
  for (const siblings of parentsFirst(await Projects.list(vault.id))) {
    const places: Pick<Folder, 'id' | 'filepath'>[] = []
    for (const folder of siblings) {
      const base = folder.filepath ? null : await Projects.createFilepathBase(null, folder, true, vault)
      const [entry] = base ? listNamed(free, base, folder.name, '', context.$config.sep) : []
      if (!entry?.isDirectory) continue
      free.delete(entry.filepath)
      places.push({ id: folder.id, filepath: entry.filepath })
    }
    await Projects.saveBulk(vault.id, places, fromDevice)
  }
}

async function takeUpPages(tools: ImportTools, free: FreeFiles): Promise<void> {
  const { context, vault } = tools
  const { Documents } = context.$deviceService
  const waiting = (await Documents.list(vault.id)).filter(({ filepath }) => !filepath)
  const taken: { page: StoredDocument; entry: FolderEntry }[] = []
  // Of several with one name, each page has the file with its time.
  for (const mustBeAsOld of [true, false]) {
    for (const page of waiting) {
      if (taken.some(one => one.page === page)) continue
      const base = await Documents.createFilepathBase(null, page, true, vault)
      const named = base ? listNamed(free, base, page.title, '.md', context.$config.sep) : []
      const entry = named.find(one => !mustBeAsOld || timeOf(one) === timeOf(page))
      if (!entry) continue
      free.delete(entry.filepath)
      taken.push({ page, entry })
    }
  }
  const pages = new Map(taken.map(({ page }) => [page.id, page]))
  const files = taken.map(({ page, entry }) => ({ id: page.id, entry, parentId: page.projectId ?? null }))
  const read = await readPages(tools, files)
  // What is later in the file comes into the page when the folder is compared.
  const isLater = ({ page: { id, entry } }: ReadPage) => timeOf(entry) > timeOf(pages.get(id)!)
  await keepFormerTexts(
    tools,
    read.filter(one => !isLater(one) && timeOf(one.page.entry) < timeOf(pages.get(one.page.id)!)),
    pages,
  )
  const places = read.map(one => ({
    id: one.page.id,
    filepath: one.page.entry.filepath,
    ...(!isLater(one) && { mdContent: one.file.content }),
  }))
  await Documents.saveBulk(vault.id, places, fromDevice)
}

/** The page will be written over them. Nobody knows whether it has seen what others wrote there. */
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

async function takeUpImages({ context, vault }: ImportTools, free: FreeFiles): Promise<void> {
  const { Images, Documents } = context.$deviceService
  const { sep } = context.$config
  const waiting = (await Images.list(vault.id)).filter(({ filepath }) => !filepath)
  const pages = await Documents.table(vault.id).getExisting([...new Set(waiting.map(({ entityId }) => entityId))])
  const pagePaths = new Map(idsOf(pages).map((id, index) => [id, pages[index]!.filepath]))
  const places = waiting.flatMap(({ id, name, ext, entityId }) => {
    const pagePath = pagePaths.get(entityId)
    if (!pagePath) return []
    const base = attachmentPathBase({ name, ext }, pagePath, { vaultPath: vault.filepath ?? '', sep })
    const [entry] = listNamed(free, base, name, ext ? `.${ext}` : '', sep)
    if (!entry?.isFile) return []
    free.delete(entry.filepath)
    return { id, filepath: entry.filepath, isOnDisk: true }
  })
  await Images.saveBulk(vault.id, places, fromDevice)
}

/** Those that a record of this name may have: a person can have given it a name that not every system would take. */
function listNamed(free: FreeFiles, base: string, name: string, extension: string, sep: Separator): FolderEntry[] {
  const named: FolderEntry[] = []
  const own = free.get(folderOf(base, sep) + sep + name + extension)
  if (own) named.push(own)
  let misses = 0
  for (const path of pathCandidates(base, extension, sep)) {
    const entry = free.get(path)
    if (entry && entry !== own) named.push(entry)
    // Others may have taken the names before it.
    if (!entry && ++misses > MOST_MISSES) return named
  }
  return named
}

const MOST_MISSES = 20

function timeOf({ updatedAt }: { updatedAt?: string }): number {
  return Date.parse(updatedAt ?? '')
}
