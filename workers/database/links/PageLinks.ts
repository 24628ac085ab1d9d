import type { FormerPaths } from '@/shared/bus/requests/utils'
import { findAddressedFile, listReferences, type Reference } from '@/shared/pageHtml/patterns'
import { pathKey, withoutPageEnding } from '@/shared/vaultFolder'

/**
 * The references in the pages of a vault, to be looked up from both ends. A page refers to other pages and to pictures
 * by their ids, or by the addresses of their files, of which only the names are compared. A text such as "[[Plan]]"
 * refers to a page that does not exist yet.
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

  /** Links in the header count as well, since other programs read them. */
  set(pageId: string, content = '', yamlHeader: unknown = ''): void {
    this.delete(pageId)
    const links = new Set(listReferences({ content, yamlHeader }).flatMap(keysOf))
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

  /** Whether the page names files by their paths, which the window shows as they stand in the text. */
  hasAddresses(pageId: string): boolean {
    return Boolean(this.linkedFrom.get(pageId)?.some(link => link.startsWith(FILE) || link.startsWith(NAMED)))
  }

  listWithAddresses(): string[] {
    return [...this.linkedFrom.keys()].filter(id => this.hasAddresses(id))
  }

  /** The pages that refer to a page or a picture, by its id. */
  listReferringTo(id: string): string[] {
    return [...(this.linkingTo.get(id) ?? [])]
  }

  /**
   * The pages that refer to any of these pages and pictures. The former paths of their files are given by their ids.
   */
  listLinkingTo(formerPaths: FormerPaths): string[] {
    const links = Object.entries(formerPaths).flatMap(([id, paths]) => [id, ...paths.flatMap(keysOfPath)])
    return [...new Set(links.flatMap(link => this.listReferringTo(link)))]
  }

  /** The pages that name a file of this name. It may be another one. */
  listNaming(path: string): string[] {
    return this.listLinkingTo({ [path]: [path] })
  }

  /** The pages whose text names a page or a file of which there was none. */
  listAwaiting(paths: readonly string[]): string[] {
    return [...new Set(paths.flatMap(path => this.listReferringTo(awaitedKey(path))))]
  }
}

const FILE = 'file '
const NAMED = 'named '

function namedKey(path: string): string {
  return NAMED + pathKey(withoutPageEnding(nameOf(path)))
}

function keysOfPath(path: string): string[] {
  return [fileKey(path), namedKey(path)]
}

/** Equal for files of the same name. */
export function fileKey(path: string): string {
  return FILE + pathKey(withoutPageEnding(nameOf(path)))
}

function awaitedKey(path: string): string {
  return `awaited ${pathKey(withoutPageEnding(nameOf(path)))}`
}

function nameOf(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
}

function keysOf({ by, target, isPicture, place }: Reference): string[] {
  if (by === 'id') return [target]
  if (by === 'address') {
    const file = findAddressedFile(target, '', '')
    // Only a picture whose file was not found has an address. The others have ids.
    const isAwaited = place === 'element' && isPicture
    return file ? [fileKey(file), ...(isAwaited ? [awaitedKey(file)] : [])] : []
  }
  // "[[Plan#Top]]" can mean the heading "Top" in "Plan", or a page that has a "#" in its name. Both are listed.
  const anchors = [...target.matchAll(/#/g)].map(({ index }) => target.slice(0, index).trim())
  const names = [target, ...anchors].filter(Boolean)
  // What a text names may be a page that is still to come. Only files that are no pages are known to be meant.
  const isFile = place === 'header' || /\.\w+$/.test(withoutPageEnding(target))
  return [...(place === 'text' ? names.map(awaitedKey) : []), ...(isFile ? names.map(namedKey) : [])]
}
