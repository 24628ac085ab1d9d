import type { PageHtml } from '@/shared/records'

/**
 * Remembers from which text the changes of a page began. Each save names it (`basedOn`), so that the database can join
 * the changes with what others did in between.
 *
 * Example: "Trip" says "Call Ada". While somebody makes it "Call Ada today" here, another device makes it "Phone Ada".
 * The save says that it began from "Call Ada". So the database sees that only "today" is new, and stores "Phone Ada
 * today".
 */
export class PageBases {
  private readonly bases = new Map<string, PageHtml>()
  private readonly sent = new Map<string, PageHtml>()
  private readonly edited = new Set<string>()

  /** To be called before the content changes, with the content as it is. */
  begin(pageId: string, content: PageHtml): void {
    this.edited.add(pageId)
    if (!this.bases.has(pageId)) this.bases.set(pageId, content)
  }

  /**
   * Whether the content was changed in this window. What the database reports of such a page may be older than a save
   * that is on its way, so its content is taken only from the answers to our own requests.
   */
  isEdited(pageId: string): boolean {
    return this.edited.has(pageId)
  }

  /** Undefined while the database has all changes. */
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

  /** The database has not taken what was sent. */
  takeBack(pageId: string): void {
    this.sent.delete(pageId)
  }

  /** The database now holds this content, and the next changes begin from it. */
  moveOn(pageId: string, content: PageHtml): void {
    this.sent.delete(pageId)
    this.bases.set(pageId, content)
  }

  end(pageId: string): void {
    this.sent.delete(pageId)
    this.bases.delete(pageId)
  }
}
