import type { Folder } from '@/shared/records'
import { attachmentPathBase, type FolderEntry } from '@/shared/vaultFolder'
import { idsOf } from '../base/Fields'
import { fromDevice } from '../base/saveOptions'
import { parentsFirst } from '../repositories/folderTree'
import type { KnownOwners } from './fileOwners'
import { listNamed, type FreeFiles } from './freeFiles'
import type { ImportTools } from './ImportTools'
import { pairPages } from './pairPages'
import type { ReadPage } from './readPages'
import { readStoredFiles } from './StoredFiles'
import { takeTexts } from './takeTexts'

/**
 * Gives records that have no file the one that they had before, wherever it lies, and else the one which lies where
 * theirs would. A lost database that came back from the cloud needs this, and a vault that has its folder again: imported
 * as new files, every page would be there twice.
 *
 * Whoever calls this has to write all records into the folder afterwards. If a file is deleted before that, its page
 * must get a new one and not be deleted as well.
 */
export async function adoptFiles(tools: ImportTools, entries: FolderEntry[], owners: KnownOwners): Promise<void> {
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
  for (const { id, filepath } of owners.files.values()) {
    const entry = named.get(filepath)
    if (entry) owned.set(id, entry)
    named.delete(filepath)
  }
  const free = { owned, named }
  await adoptFolders(tools, free)
  const read = await pairPages(tools, free)
  // The texts name pictures, which have to be known by then.
  await adoptImages(tools, free, read)
  await takeTexts(tools, read, owners)
}

async function adoptFolders({ context, vault }: ImportTools, free: FreeFiles): Promise<void> {
  const { Projects } = context.$deviceService
  // Parents first, since a folder's path is made from that of its parent.
  for (const siblings of parentsFirst(await Projects.list(vault.id))) {
    const adopted: Pick<Folder, 'id' | 'filepath'>[] = []
    for (const folder of siblings.filter(({ filepath }) => !filepath)) {
      const base = await Projects.createFilepathBase(null, folder, true, vault)
      const [entry] = listNamed(free, folder.id, base, folder.name, '', context.$config.sep)
      if (!entry?.isDirectory) continue
      free.named.delete(entry.filepath)
      adopted.push({ id: folder.id, filepath: entry.filepath })
    }
    await Projects.saveBulk(vault.id, adopted, fromDevice)
  }
}

async function adoptImages({ context, vault }: ImportTools, free: FreeFiles, read: ReadPage[]): Promise<void> {
  const { Images, Documents } = context.$deviceService
  const { sep } = context.$config
  const waiting = (await Images.list(vault.id)).filter(({ filepath }) => !filepath)
  const pages = await Documents.table(vault.id).getExisting([...new Set(waiting.map(({ entityId }) => entityId))])
  const pagePaths = new Map([
    ...idsOf(pages).map((id, index) => [id, pages[index]!.filepath] as const),
    ...read.map(({ page: { id, entry } }) => [id, entry.filepath] as const),
  ])
  const adopted = waiting.flatMap(({ id, name, ext, entityId }) => {
    const pagePath = pagePaths.get(entityId)
    if (!pagePath) return []
    const base = attachmentPathBase({ name, ext }, pagePath, { vaultPath: vault.filepath ?? '', sep })
    const [entry] = listNamed(free, id, base, name, ext ? `.${ext}` : '', sep)
    if (!entry?.isFile) return []
    free.named.delete(entry.filepath)
    return { id, filepath: entry.filepath, isOnDisk: true }
  })
  await Images.saveBulk(vault.id, adopted, fromDevice)
}
