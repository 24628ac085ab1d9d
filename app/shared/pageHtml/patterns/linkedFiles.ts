import { decodePath } from './pictures'

/**
 * The file that an address names by the way from the file in which it stands, as links and pictures of markdown do. Null
 * for an address that leads elsewhere. Both paths with "/".
 */
export function findAddressedFile(address: string, from: string): string | null {
  const [path = ''] = address.split(/[?#]/, 1)
  if (!path || /^(?:\/|[a-z][\w+.-]*:)/i.test(path)) return null

  const segments = from.split('/').slice(0, -1)
  for (const segment of decodePath(path).split('/')) {
    if (segment === '..') segments.pop()
    else if (segment !== '.') segments.push(segment)
  }
  return segments.join('/')
}

/** The same for a page, whose address may do without its ending. */
export function findLinkedFile(address: string, from: string): string | null {
  return findAddressedFile(address, from)?.replace(/(?:\.md)?$/, '.md') ?? null
}
