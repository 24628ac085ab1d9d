import { findLinkedFile } from '@/shared/pageHtml/patterns'
import type { Document } from '@/shared/records'

/**
 * The page to which a markdown link leads, such as "../Trips/Rome.md". The path starts at the file of the page with the
 * link.
 */
export function findLinkedPage(
  address: string,
  from: Pick<Document, 'filepath'> | null,
  pages: readonly Document[],
): Document | undefined {
  const file = from?.filepath && findLinkedFile(address, withSlashes(from.filepath))
  return file ? pages.find(({ filepath }) => filepath && withSlashes(filepath) === file) : undefined
}

function withSlashes(path: string): string {
  return path.replaceAll('\\', '/')
}
