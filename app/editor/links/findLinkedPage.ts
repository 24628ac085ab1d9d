import { decodePath } from '@/shared/pageHtml/patterns'
import type { Document } from '@/shared/records'

/** The page whose file a link names by the way from its own page, as markdown links do. */
export function findLinkedPage(
  address: string,
  from: Pick<Document, 'filepath'> | null,
  pages: readonly Document[],
): Document | undefined {
  const [path = ''] = address.split(/[?#]/, 1)
  if (!path || !from?.filepath || /^(?:\/|[a-z][\w+.-]*:)/i.test(path)) return undefined

  const segments = withSlashes(from.filepath).split('/').slice(0, -1)
  for (const segment of decodePath(path).split('/')) {
    if (segment === '..') segments.pop()
    else if (segment !== '.') segments.push(segment)
  }
  const file = segments.join('/').replace(/(?:\.md)?$/, '.md')
  return pages.find(({ filepath }) => filepath && withSlashes(filepath) === file)
}

function withSlashes(path: string): string {
  return path.replaceAll('\\', '/')
}
