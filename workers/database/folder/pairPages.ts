import { FileType } from '@/shared/constants'
import type { StoredDocument } from '@/shared/records'
import { areStrange, folderOf, pathCandidates, type FolderEntry } from '@/shared/vaultFolder'
import { fileNumberOf } from '../base/Fields'
import type { FreeFiles } from './freeFiles'
import type { ImportTools } from './ImportTools'
import { pairAlike } from './pairAlike'
import { readFormerTexts } from './readFormerTexts'
import { readPages, type ReadPage } from './readPages'

type Pair = [page: StoredDocument, file: FolderEntry]

/**
 * Finds the files of pages that have none: the one that was theirs (`FileOwner`), or else the one that lies where theirs
 * would. Without a list of the former files that can be another page, if it has nothing in common with what the page says or
 * ever said. What is left may have another name by now, as its text tells.
 */
export async function pairPages(tools: ImportTools, free: FreeFiles): Promise<ReadPage[]> {
  const { context, vault } = tools
  const { Documents } = context.$deviceService
  const { sep } = context.$config
  const waiting = new Map<string, StoredDocument>()
  for (const page of await Documents.list(vault.id)) if (!page.filepath) waiting.set(page.id, page)

  const found: ReadPage[] = []
  const take = async (pairs: Pair[], isOwn: (page: StoredDocument, text: string) => boolean = () => true) => {
    const files = pairs.map(([{ id, projectId }, entry]) => ({ entry, id, parentId: projectId ?? null }))
    for (const read of await readPages(tools, files)) {
      const { id, entry } = read.page
      if (!isOwn(waiting.get(id)!, read.file.content)) continue
      found.push(read)
      waiting.delete(id)
      free.owned.delete(id)
      free.named.delete(entry.filepath)
    }
  }

  await take(
    [...waiting.values()].flatMap((page): Pair[] => {
      const entry = free.owned.get(page.id)
      return entry ? [[page, entry]] : []
    }),
  )

  const named = new Map<FolderEntry, StoredDocument>()
  for (const page of waiting.values()) {
    const base = (await Documents.createFilepathBase(null, page, true, vault)) ?? ''
    // A person may have called the file exactly like the page, although not every system allows that name.
    const paths = [
      pathCandidates(base, '.md', sep, fileNumberOf(page)).next().value,
      `${folderOf(base, sep)}${sep}${page.title}.md`,
    ]
    const [entry] = paths.flatMap(path => free.named.get(path) ?? [])
    if (entry && !named.has(entry)) named.set(entry, page)
  }
  const formerTexts = await readFormerTexts(context, vault.id, [...waiting.keys()])
  const hasSaid = ({ id, mdContent, content }: StoredDocument, text: string) =>
    [mdContent ?? content ?? '', ...(formerTexts.get(id) ?? [])].some(said => !areStrange(said, text))
  // A day has one page.
  await take(
    [...named].map(([entry, page]) => [page, entry]),
    (page, text) => Boolean(page.dailyDoc) || hasSaid(page, text),
  )

  const files = [...free.owned.values(), ...free.named.values()].filter(isPage)
  const left = [...waiting.values()].map(({ id, updatedAt }) => ({ id, filepath: id, updatedAt }))
  await take([...(await pairAlike(tools, left, files))].map(([id, entry]) => [waiting.get(id)!, entry]))
  return found
}

function isPage({ filetype }: FolderEntry): boolean {
  return filetype === FileType.MARKDOWN
}
