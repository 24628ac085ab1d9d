import type { PageHtml } from '@/shared/records'

/** A change made elsewhere just before ours was stored can still be on its way. */
const STILL_ON_ITS_WAY = 3000

/**
 * The contents of a page from which a change made elsewhere can have begun: what the database has, and what it had or
 * was sent a moment ago. Joining ours and theirs needs the one from which both began.
 */
export class SharedVersions {
  private readonly versions = new Map<string, readonly PageHtml[]>()

  /** Oldest first; none while the window has changed nothing. */
  of(pageId: string): readonly PageHtml[] {
    return this.versions.get(pageId) ?? []
  }

  /** Before the first change of the window. */
  begin(pageId: string, content: PageHtml): void {
    if (!this.versions.has(pageId)) this.versions.set(pageId, [content])
  }

  sent(pageId: string, content: PageHtml): void {
    this.versions.set(pageId, [...this.of(pageId), content])
  }

  stored(pageId: string, content: PageHtml): void {
    setTimeout(() => {
      const versions = this.of(pageId)
      const index = versions.lastIndexOf(content)
      if (index > 0) this.versions.set(pageId, versions.slice(index))
    }, STILL_ON_ITS_WAY)
  }

  /** From elsewhere: the database has this now. */
  received(pageId: string, content: PageHtml): void {
    if (this.versions.has(pageId)) this.versions.set(pageId, [content])
  }
}
