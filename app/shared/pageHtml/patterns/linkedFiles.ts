import { decodePath } from './pictures'

/**
 * The file to which an address leads: "../img/a.png" in the file "/v/Work/Plan.md" (`from`) is "/v/img/a.png". Null for
 * an absolute path or an address on the web.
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

/** The same for the file of a page: the address "Plan" leads to "Plan.md", too. */
export function findLinkedFile(address: string, from: string): string | null {
  return findAddressedFile(address, from)?.replace(/(?:\.md)?$/, '.md') ?? null
}
