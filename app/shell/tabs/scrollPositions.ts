import { debounce } from 'lodash-es'
import { isRecord } from '@/shared/isRecord'
import { BrowserStorage } from '@/storage/AppStorage'

const STORED = 'tab-positions'

/** In place of a tab's id: where the caret of each page was last, whichever tab showed it. */
const ANY_TAB = 'any'
/** Of how many pages that is known. */
const MOST_PAGES = 500
const CARET = 'caret of '
/** Milliseconds. After such a pause the positions are stored, since the browser can end a window without a word. */
const PAUSE = 500

/** How far the page of a tab is scrolled. */
export const PAGE_SCROLL = 'page'

/** Where the caret of a page is. My Day shows many pages in one tab. */
export const caretOf = (pageId: string | null) => `${CARET}${pageId}`

/** How far each tab is scrolled, and where its caret is. */
export class ScrollPositions {
  private readonly positions = new Map<string, Map<string, number>>()
  private readonly storage = new BrowserStorage()
  /** The positions that the last window has left, by the ids that its tabs had. */
  private readonly former = this.storage.get(STORED)
  private areTabsBack = false
  private readonly storeSoon = debounce(() => this.store(), PAUSE)

  constructor() {
    this.bringBack(ANY_TAB, ANY_TAB)
    window.addEventListener('pagehide', () => this.store())
  }

  private store(): void {
    const entries = [...this.positions].map(([tabId, ofTab]) => [tabId, Object.fromEntries(ofTab)])
    const awaited = !this.areTabsBack && isRecord(this.former) ? this.former : {}
    this.storage.set(STORED, { ...awaited, ...Object.fromEntries(entries) })
  }

  /** Called once the saved tabs are open again. Until then their positions stay stored under their former ids. */
  tabsAreBack(): void {
    this.areTabsBack = true
  }

  set(tabId: string, position: number, key: string): void {
    const ofTab = this.positions.get(tabId) ?? new Map<string, number>()
    this.positions.set(tabId, ofTab.set(key, position))
    this.storeSoon()
    if (!key.startsWith(CARET) || tabId === ANY_TAB) return

    const carets = this.positions.get(ANY_TAB)
    carets?.delete(key)
    if (carets?.size === MOST_PAGES) carets.delete(carets.keys().next().value!)
    this.set(ANY_TAB, position, key)
  }

  /** A page that is opened in a new tab is gone on with where somebody last wrote in it. */
  get(tabId: string, key: string): number | undefined {
    return this.positions.get(tabId)?.get(key) ?? this.positions.get(ANY_TAB)?.get(key)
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
