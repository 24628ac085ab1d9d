import type { FormerPaths } from '@/shared/bus/requests/utils'
import { EntityType } from '@/shared/constants'
import { extractWikilinks, resolveWikilink } from '@/shared/pageHtml/patterns'
import { pathKey, withoutPageEnding } from '@/shared/vaultFolder'
import { withSlashes, type ConversionContext } from '../ConversionContext'

/**
 * Moved files with their former and present paths, grouped by the names that they had, by which links are looked up.
 */
export type MovedFiles = ReadonlyMap<string, readonly { from: string; to: string }[]>

export function findMovedFiles(
  formerPaths: FormerPaths,
  { storage, vaultId }: Pick<ConversionContext, 'storage' | 'vaultId'>,
): MovedFiles {
  const moved = new Map<string, { from: string; to: string }[]>()
  for (const [id, paths] of Object.entries(formerPaths)) {
    const records = [EntityType.DOCUMENT, EntityType.IMAGE].map(kind => storage.getById(vaultId, kind, id))
    const to = withSlashes(records.find(record => record)?.filepath ?? '', storage.sep)
    for (const path of paths) {
      const from = withSlashes(path, storage.sep)
      const name = keyOf(from)
      moved.set(name, [...(moved.get(name) ?? []), { from, to }])
    }
  }
  return moved
}

/**
 * Whether a link of the text may lead elsewhere since these files have moved. `hasMoved` is true if the page is one of
 * them.
 */
export function mayHoldOutdatedLinks(
  markdown: string,
  movedFiles: MovedFiles,
  hasMoved: boolean,
  { storage, vaultId }: ConversionContext,
): boolean {
  // In a table that is HTML a link has the name of its page as text.
  if (markdown.includes('"preview:velnor/page"') || markdown.includes('<table><tbody>')) return true
  // `[[Plan]]` means the nearest of several pages called "Plan". After a move that may be another one.
  const isAmbiguous = (link: string) =>
    storage.getByIndex(vaultId, EntityType.DOCUMENT, link).length > 1 ||
    storage.getByIndex(vaultId, EntityType.IMAGE, link.slice(0, -'.md'.length)).length > 1

  const isOutdated = (link: string) =>
    findMovedFile(link, movedFiles) !== undefined || ((hasMoved || movedFiles.has(keyOf(link))) && isAmbiguous(link))

  return listLinks(markdown).some(isOutdated)
}

/** Whether a link of the text leads nowhere since these files have moved. */
export function holdsDeadLinks(markdown: string, movedFiles: MovedFiles, context: ConversionContext): boolean {
  return listLinks(markdown).some(link => findMovedFile(link, movedFiles) && !leadsToPage(link, context))
}

/** Whether a page lies there now. What has moved is also found at its former paths. */
export function leadsToPage(link: string, { storage, vaultId }: ConversionContext): boolean {
  const found = storage.getByIndex(vaultId, EntityType.DOCUMENT, link)
  return found.some(({ filepath }) => endsWith(withSlashes(filepath ?? '', storage.sep), link))
}

function listLinks(markdown: string): string[] {
  return markdown
    .split('\n')
    .flatMap(extractWikilinks)
    .flatMap(link => resolveWikilink(link.slice(2, -2).replaceAll('\\|', '|')))
    .map(({ link }) => link)
}

/** Where the file of this link is now, if it was moved or renamed so that the link does not find it any more. */
export function findMovedFile(link: string, movedFiles: MovedFiles): string | undefined {
  return movedFiles.get(keyOf(link))?.find(({ from, to }) => endsWith(from, link) && !endsWith(to, link))?.to
}

function endsWith(path: string, link: string): boolean {
  return pathKey(withoutPageEnding(path)).endsWith(pathKey(withoutPageEnding(link)))
}

function keyOf(path: string): string {
  return pathKey(withoutPageEnding(path.slice(path.lastIndexOf('/') + 1)))
}
