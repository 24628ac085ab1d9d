import type { FolderEntry } from '@/shared/vaultFolder'
import { idsOf } from '../base/Fields'
import { lengthOf, linesOf } from '../base/isAlike'
import type { ImportTools } from './ImportTools'
import { LineOwners } from './LineOwners'
import { readPages } from './readPages'
import type { StoredPage } from './StoredFiles'

/** Of both texts together. */
const LEAST_SHARED = 0.5

/**
 * Pairs pages whose files are missing with new files that say the same, or by far the most of it. Only lines count that no
 * other page has: two pages that were made from one template are not the same. Where the whole text is the same, one such
 * line is enough. Answers the files by the pages' paths.
 */
export async function pairAlike(
  tools: ImportTools,
  pages: StoredPage[],
  files: FolderEntry[],
): Promise<Map<string, FolderEntry>> {
  if (pages.length === 0 || files.length === 0) return new Map()
  const { Documents } = tools.context.$deviceService
  const missing = await Documents.listByIds(tools.vault.id, idsOf(pages))
  const owners = new LineOwners()
  for (const { id, mdContent } of missing) owners.add(id, linesOf(mdContent))
  for await (const others of Documents.listPaginated(tools.vault.id)) {
    for (const { id, mdContent } of others) owners.addOther(id, linesOf(mdContent))
  }

  const read = await readPages(
    tools,
    files.map(entry => ({ entry, id: entry.id, parentId: null })),
  )
  const texts = new Map(missing.map(({ id, mdContent }) => [id, mdContent]))
  const lengths = new Map(missing.map(({ id, mdContent }) => [id, lengthOf(new Set(linesOf(mdContent)))]))
  const matches = read.flatMap(({ page: { entry }, file }) => {
    const lines = new Set(linesOf(file.content))
    return [...owners.measure(lines)].map(([id, length]) => ({
      id,
      entry,
      share: file.content === texts.get(id) ? 1 : (2 * length) / (lengthOf(lines) + lengths.get(id)!),
    }))
  })
  // One that could be two things is neither.
  const isBest = (match: (typeof matches)[number]) =>
    match.share > LEAST_SHARED &&
    !matches.some(
      other =>
        other !== match && (other.id === match.id || other.entry === match.entry) && other.share > match.share / 2,
    )
  const paths = new Map(pages.map(({ id, filepath }) => [id, filepath]))
  return new Map(matches.filter(isBest).map(({ id, entry }) => [paths.get(id)!, entry]))
}
