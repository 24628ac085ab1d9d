import { orderBy } from 'lodash-es'
import { withoutPageEnding } from '../../vaultFolder/resolveFileType'
import { pathKey } from '../../vaultFolder/ReservedPaths'
import { decodePath } from './pictures'
import type { Reference } from './writtenReferences'

/**
 * The file to which an address leads: "../img/a.png" in the file "/v/Work/Plan.md" (`from`) is "/v/img/a.png". An
 * address that begins with "/" starts at the top of the vault, "/v". Null for an address on the web, and where that top
 * is not known.
 */
export function findAddressedFile(address: string, from: string, vaultFolder?: string | null): string | null {
  const [path = ''] = address.split(/[?#]/, 1)
  if (!path || /^[a-z][\w+.-]*:/i.test(path)) return null
  const isFromTop = path.startsWith('/')
  const top = vaultFolder && vaultFolder.replace(/\/?$/, '/')
  const start = isFromTop ? top : from
  if (typeof start !== 'string') return null

  const segments = start.split('/').slice(0, -1)
  for (const segment of decodePath(isFromTop ? path.slice(1) : path).split('/')) {
    if (segment === '..') segments.pop()
    else if (segment !== '.') segments.push(segment)
  }
  return segments.join('/')
}

/**
 * The page to which a link leads. The address "Plan" leads to "Plan.md", too. Where two pages may have that file, as
 * nobody can tell on a device without files, it leads to neither.
 */
export function findLinkedPage<Page extends FileRecord>(
  address: string,
  pages: readonly Page[],
  from: FileRecord | null | undefined,
  vaultFolder: string | null | undefined,
): Page | undefined {
  const file = from?.filepath ? findAddressedFile(address, withSlashes(from), vaultFolder?.replaceAll('\\', '/')) : null
  if (!file) return undefined
  const exact = pages.filter(page => withSlashes(page) === file)
  const found = exact.length > 0 ? exact : pages.filter(page => withoutPageEnding(withSlashes(page)) === file)
  return found.length === 1 ? found[0] : undefined
}

interface FileRecord {
  filepath?: string | null
}

/**
 * The file that a page means: the one at exactly that path, else the nearest whose path ends so. Only for links it has
 * to be exact, since other programs find nothing else. Paths can have either separator.
 */
export function findNamedFile<Named extends FileRecord>(
  { by, target, isPicture, place }: Omit<Reference, 'place'> & Partial<Reference>,
  files: readonly Named[],
  page: FileRecord | null | undefined,
  vaultFolder: string | null | undefined,
): Named | undefined {
  if (by === 'id' || /^[a-z][\w+.-]+:/i.test(target)) return undefined
  const from = withSlashes(page)
  const address = by === 'address' ? findAddressedFile(target, from, vaultFolder?.replaceAll('\\', '/')) : null
  const exact = address === null ? undefined : files.find(file => withSlashes(file) === address)
  if (exact || (by === 'address' && !isPicture && place !== 'header')) return exact

  const end = `/${plainPath({ by, target }).replace(/^(?:\.{0,2}\/)+/, '')}`
  const endsSo = (keyOf: (path: string) => string) =>
    files.filter(file => keyOf(`/${withSlashes(file)}`).endsWith(keyOf(end)))
  if (end === '/') return undefined
  const named = endsSo(path => path)
  // Not every system tells small letters from capitals.
  return pickNearest(named.length > 0 ? named : endsSo(pathKey), page)
}

/** What a reference names, without anything that is escaped or stands behind the path. */
export function plainPath({ by, target }: Pick<Reference, 'by' | 'target'>): string {
  return by === 'address' ? decodePath(target.split(/[?#]/, 1)[0]!) : target
}

function withSlashes(file: FileRecord | null | undefined): string {
  return file?.filepath?.replaceAll('\\', '/') ?? ''
}

/** The file that shares the most folders with this one; of equals the one with the shortest path. */
export function pickNearest<Named extends FileRecord>(
  files: readonly Named[],
  from: FileRecord | null | undefined,
): Named | undefined {
  const folders = withSlashes(from).split('/').slice(0, -1)
  const scored = files.map(file => {
    const path = withSlashes(file)
    const places = path.split('/')
    const away = folders.findIndex((folder, at) => folder !== places[at])
    return { file, shared: away < 0 ? folders.length : away, length: path.length }
  })
  const [nearest] = orderBy(scored, ['shared', 'length'], ['desc', 'asc'])
  return nearest?.file
}
