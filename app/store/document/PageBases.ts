import type { PageHtml } from '@/shared/records'

/** What the window's changes of a page began from. A save names it, and the database joins what came in between. */
export class PageBases {
  private readonly bases = new Map<string, PageHtml>()
  private readonly sent = new Map<string, PageHtml>()
  private readonly edited = new Set<string>()

  /** Before a change of the content, with the content as it is. */
  begin(pageId: string, content: PageHtml): void {
    this.edited.add(pageId)
    if (!this.bases.has(pageId)) this.bases.set(pageId, content)
  }

  /** News of such a page may be older than a save of ours. Only answers of the database say what it holds. */
  isEdited(pageId: string): boolean {
    return this.edited.has(pageId)
  }

  /** Nothing while the database has all changes. */
  baseOf(pageId: string): PageHtml | undefined {
    return this.bases.get(pageId)
  }

  /** The content that is on its way to the database. */
  sentOf(pageId: string): PageHtml | undefined {
    return this.sent.get(pageId)
  }

  send(pageId: string, content: PageHtml): void {
    this.sent.set(pageId, content)
  }

  /** The database has this, and what the window holds goes on from it. */
  moveOn(pageId: string, content: PageHtml): void {
    this.sent.delete(pageId)
    this.bases.set(pageId, content)
  }

  end(pageId: string): void {
    this.sent.delete(pageId)
    this.bases.delete(pageId)
  }
}
