import type { PageHtml } from '@/shared/records'

/** A change made elsewhere just before ours was stored can still be on its way. */
const STILL_ON_ITS_WAY = 3000

/**
 * The content from which the unsaved typing of a page began. A change that arrives from elsewhere began there too,
 * so this is what both are compared with when they are joined.
 */
export class AgreedContent {
  private readonly contents = new Map<string, PageHtml>()
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>()

  get(pageId: string): PageHtml | null {
    return this.contents.get(pageId) ?? null
  }

  beginTyping(pageId: string, content: PageHtml): void {
    clearTimeout(this.timers.get(pageId))
    if (!this.contents.has(pageId)) this.contents.set(pageId, content)
  }

  replace(pageId: string, content: PageHtml): void {
    if (this.contents.has(pageId)) this.contents.set(pageId, content)
  }

  saved(pageId: string): void {
    clearTimeout(this.timers.get(pageId))
    const forget = () => {
      this.contents.delete(pageId)
      this.timers.delete(pageId)
    }
    this.timers.set(pageId, setTimeout(forget, STILL_ON_ITS_WAY))
  }
}
