import { collectContentIds, referencePatterns } from '@/shared/pageHtml/patterns'

/** Which pages of a vault link to which. */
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
    // Copied: an id that is cut out of a text keeps all of the text in memory.
    const linkedIds = JSON.parse(JSON.stringify(collectContentIds(html, referencePatterns.links))) as string[]
    this.linkedFrom.set(pageId, linkedIds)
    for (const id of linkedIds) {
      const linking = this.linkingTo.get(id)
      if (linking) linking.add(pageId)
      else this.linkingTo.set(id, new Set([pageId]))
    }
  }

  delete(pageId: string): void {
    for (const id of this.linkedFrom.get(pageId) ?? []) this.linkingTo.get(id)?.delete(pageId)
    this.linkedFrom.delete(pageId)
  }

  listLinkingTo(pageIds: Iterable<string>): string[] {
    return [...new Set([...pageIds].flatMap(id => [...(this.linkingTo.get(id) ?? [])]))]
  }
}
