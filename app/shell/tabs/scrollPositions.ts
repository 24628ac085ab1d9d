import { isRecord } from '@/shared/isRecord'
import { BrowserStorage } from '@/storage/AppStorage'

const STORED = 'tab-positions'

/** Where the caret of a page is. My Day shows many pages in one tab. */
export const caretOf = (pageId: string | null) => `caret of ${pageId}`

/** How far each tab is scrolled, and where its caret is. */
export class ScrollPositions {
  private readonly positions = new Map<string, Map<string, number>>()
  private readonly storage = new BrowserStorage()
  /** The positions that the last window has left, by the ids that its tabs had. */
  private readonly former = this.storage.get(STORED)

  constructor() {
    window.addEventListener('pagehide', () => {
      const entries = [...this.positions].map(([tabId, ofTab]) => [tabId, Object.fromEntries(ofTab)])
      this.storage.set(STORED, Object.fromEntries(entries))
    })
  }

  set(tabId: string, position: number, key: string): void {
    const ofTab = this.positions.get(tabId) ?? new Map<string, number>()
    this.positions.set(tabId, ofTab.set(key, position))
  }

  get(tabId: string, key: string): number | undefined {
    return this.positions.get(tabId)?.get(key)
  }

  /** Answers a function that brings the positions back, for a tab that may be opened again. */
  keep(tabId: string): () => void {
    const ofTab = this.positions.get(tabId)
    return () => void (ofTab && this.positions.set(tabId, ofTab))
  }

  /** Gives a tab the positions that it had in the last window, under its former id. */
  bringBack(tabId: string, formerId: string): void {
    const ofTab = isRecord(this.former) ? this.former[formerId] : null
    if (!isRecord(ofTab)) return
    for (const [key, position] of Object.entries(ofTab))
      if (typeof position === 'number') this.set(tabId, position, key)
  }

  forget(tabId: string): void {
    this.positions.delete(tabId)
  }
}
