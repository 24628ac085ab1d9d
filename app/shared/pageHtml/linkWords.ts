import { safeFileName } from '../vaultFolder/fileNames'
import { withoutPageEnding } from '../vaultFolder/resolveFileType'
import { lastSegment } from '../vaultFolder/paths'

/** What a stored link to a page remembers. `oc` is what its author wrote behind the page: "#Goals|the goals". */
interface PageLink {
  oc?: unknown
  title?: unknown
}

/**
 * What a link to a page shows, wherever it is drawn or written: the words that its author gave it, else the title that the
 * page has now, else the last one that was seen.
 */
export function wordsOfLink({ oc, title }: PageLink, presentTitle?: string | null): string {
  return ownWordsOf(oc) || presentTitle || (typeof title === 'string' ? title : '')
}

/** "the goals" of "#Goals|the goals". */
export function ownWordsOf(oc: unknown): string {
  return typeof oc === 'string' && oc.includes('|') ? oc.slice(oc.indexOf('|') + 1).trim() : ''
}

/**
 * What is kept of `oc` when a file is read. Words that only say the page's title are no own words, so that the link follows
 * when that changes. It may be an earlier title, from which the name of the page's file was made: `[[What now|What now?]]`.
 */
export function withoutTitle(oc: string | undefined, target: string, title: string): string | null {
  if (!oc) return null
  const words = ownWordsOf(oc)
  const name = withoutPageEnding(lastSegment(target, '/'))
  const isTitle = !words || words === title || words === name || safeFileName(words, '') === name
  return (isTitle ? oc.split('|', 1)[0] : oc) || null
}
