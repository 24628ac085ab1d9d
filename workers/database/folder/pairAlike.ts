import type { FolderEntry } from '@/shared/vaultFolder'
import { idsOf } from '../base/Fields'
import { lengthOf, linesOf } from '../base/isAlike'
import type { ImportTools } from './ImportTools'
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
  const owners = new Map<string, string | null>()
  for (const { id, mdContent } of missing) {
    for (const line of new Set(linesOf(mdContent))) owners.set(line, owners.has(line) ? null : id)
  }
  for await (const others of Documents.listPaginated(tools.vault.id)) {
    for (const { id, mdContent } of others) {
      for (const line of linesOf(mdContent)) if (owners.get(line) !== id && owners.has(line)) owners.set(line, null)
    }
  }

  const read = await readPages(
    tools,
    files.map(entry => ({ entry, id: entry.id, parentId: null })),
  )
  const texts = new Map(missing.map(({ id, mdContent }) => [id, mdContent]))
  const lengths = new Map(missing.map(({ id, mdContent }) => [id, lengthOf(new Set(linesOf(mdContent)))]))
  const matches = read.flatMap(({ page: { entry }, file }) => {
    const lines = new Set(linesOf(file.content))
    const shared = new Map<string, number>()
    for (const line of lines) {
      const id = owners.get(line)
      if (id) shared.set(id, (shared.get(id) ?? 0) + line.length)
    }
    return [...shared].map(([id, length]) => ({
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
