import { findLinkedFile } from '@/shared/pageHtml/patterns'
import type { Document } from '@/shared/records'

/** The page whose file a link names by the way from its own page, as markdown links do. */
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
