import { unescape } from 'lodash-es'
import {
  collectContentIds,
  collectPictureAddresses,
  decodePath,
  findAddressedFile,
  referencePatterns,
} from '@/shared/pageHtml/patterns'
import { pathKey, withoutPageEnding } from '@/shared/vaultFolder'

/**
 * Which pages of a vault refer to which pages and pictures: by their ids, or by the addresses of their files, of which the
 * names count. A text such as "[[Plan]]" refers to a page that is still to come.
 */
export class PageLinks {
  private readonly linkedFrom = new Map<string, readonly string[]>()
  private readonly linkingTo = new Map<string, Set<string>>()

  has(pageId: string): boolean {
    return this.linkedFrom.has(pageId)
  }

  hasLinks(pageId: string): boolean {
    return Boolean(this.linkedFrom.get(pageId)?.length)
  }

  /** Other programs read links in the header, too. */
  set(pageId: string, html = '', header: unknown = ''): void {
    this.delete(pageId)
    const ids = [referencePatterns.links, referencePatterns.images].flatMap(pattern => collectContentIds(html, pattern))
    const links = new Set([
      ...ids,
      ...listFileNames(html).map(fileKey),
      ...listAwaited(html).map(awaitedKey),
      ...listNamed(header),
    ])
    // Copied: an id that is cut out of a text keeps all of the text in memory.
    const linked = JSON.parse(JSON.stringify([...links])) as string[]
    this.linkedFrom.set(pageId, linked)
    for (const id of linked) {
      const linking = this.linkingTo.get(id)
      if (linking) linking.add(pageId)
      else this.linkingTo.set(id, new Set([pageId]))
    }
  }

  delete(pageId: string): void {
    for (const id of this.linkedFrom.get(pageId) ?? []) this.linkingTo.get(id)?.delete(pageId)
    this.linkedFrom.delete(pageId)
  }

  /** The window shows these as they stand in the text. */
  hasAddresses(pageId: string): boolean {
    return Boolean(this.linkedFrom.get(pageId)?.some(link => link.startsWith(FILE)))
  }

  listWithAddresses(): string[] {
    return [...this.linkedFrom.keys()].filter(id => this.hasAddresses(id))
  }

  /** By the id of a page or a picture. */
  listReferringTo(id: string): string[] {
    return [...(this.linkingTo.get(id) ?? [])]
  }

  /** With the paths that their files had. */
  listLinkingTo(formerPaths: Record<string, string>): string[] {
    const links = Object.entries(formerPaths).flatMap(([id, path]) => [id, fileKey(path), namedKey(path)])
    return [...new Set(links.flatMap(link => this.listReferringTo(link)))]
  }

  /** The pages whose text names a page or a file of which there was none. */
  listAwaiting(paths: readonly string[]): string[] {
    return [...new Set(paths.flatMap(path => this.listReferringTo(awaitedKey(path))))]
  }
}

const FILE = 'file '

function namedKey(path: string): string {
  return `named ${pathKey(withoutPageEnding(nameOf(path)))}`
}

function fileKey(path: string): string {
  return FILE + pathKey(withoutPageEnding(nameOf(path)))
}

function awaitedKey(path: string): string {
  return `awaited ${pathKey(withoutPageEnding(nameOf(path)))}`
}

function nameOf(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
}

function listFileNames(html: string): string[] {
  const links = html.includes('<a ') ? listAttributes(html, /<a [^>]*?href="([^"]+)/g) : []
  const addresses = [...links, ...listPictures(html), ...collectPictureAddresses(html)]
  return addresses.flatMap(address => findAddressedFile(address, '') || [])
}

function listNamed(header: unknown): string[] {
  if (typeof header !== 'string' || !header.includes('[[')) return []
  return [...header.matchAll(/\[\[([^[\]|#\n]+)/g)].map(([, name = '']) => namedKey(name.trim()))
}

/** A name can hold a "#", or an anchor begins with it. */
function listAwaited(html: string): string[] {
  if (!html.includes('[[') && !html.includes('<img ')) return []
  const names = [...html.matchAll(/\[\[([^[\]<>\n|]+)/g)].flatMap(([, text = '']) => {
    const name = unescape(text).trim()
    const anchors = [...name.matchAll(/#/g)].map(({ index }) => name.slice(0, index).trim())
    return [name, ...anchors].filter(Boolean)
  })
  return [...names, ...listPictures(html).map(decodePath)]
}

/** A picture of the vault is known by its id, unless its file was not there. */
function listPictures(html: string): string[] {
  const addresses = html.includes('<img ') ? listAttributes(html, /<img [^>]*?src="([^"]+)/g) : []
  return addresses.filter(address => !/^[a-z]+:/i.test(address))
}

function listAttributes(html: string, pattern: RegExp): string[] {
  return [...html.matchAll(pattern)].map(([, value = '']) => unescape(value))
}
