import { unescape } from 'lodash-es'
import { collectContentIds, findLinkedFile, referencePatterns } from '@/shared/pageHtml/patterns'

/** Which pages of a vault link to which: by their ids, or by the addresses of their files, of which the names count. */
export class PageLinks {
  private readonly linkedFrom = new Map<string, readonly string[]>()
  private readonly linkingTo = new Map<string, Set<string>>()

  has(pageId: string): boolean {
    return this.linkedFrom.has(pageId)
  }

  hasLinks(pageId: string): boolean {
    return Boolean(this.linkedFrom.get(pageId)?.length)
  }

  set(pageId: string, html: string | undefined): void {
    this.delete(pageId)
    const links = [...collectContentIds(html, referencePatterns.links), ...listFileNames(html)]
    // Copied: an id that is cut out of a text keeps all of the text in memory.
    const linked = JSON.parse(JSON.stringify(links)) as string[]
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

  hasAddresses(pageId: string): boolean {
    return Boolean(this.linkedFrom.get(pageId)?.some(link => link.endsWith('.md')))
  }

  /** With the paths that their files had. */
  listLinkingTo(formerPaths: Record<string, string>): string[] {
    const links = Object.entries(formerPaths).flatMap(([id, path]) => [id, nameOf(path)])
    return [...new Set(links.flatMap(link => [...(this.linkingTo.get(link) ?? [])]))]
  }
}

function listFileNames(html = ''): string[] {
  if (!html.includes('<a ')) return []
  const addresses = [...html.matchAll(/<a [^>]*?href="([^"]+)/g)].map(([, address = '']) => unescape(address))
  return [...new Set(addresses.flatMap(address => nameOf(findLinkedFile(address, '') ?? '') || []))]
}

function nameOf(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
}
