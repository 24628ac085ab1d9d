import type { Schema } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import { defineStore } from 'pinia'
import { watch } from 'vue'
import type { PageHtml } from '@/shared/records'
import { useVaultStore } from '@/store'
import { changeDocumentTo } from '../content/changeDocumentTo'
import { parsePage } from '../content/parsePage'
import { comesFromElsewhere } from './OthersWords'
import { createPageState, packHistory, unpackHistory, type PackedHistory } from './packHistory'

interface LeftPage {
  state: EditorState
  /** The page as it was left. */
  html: PageHtml
  writtenAt: number
}
type KeptPage = PackedHistory & Omit<LeftPage, 'state'>

/** About so much memory, in characters, for all pages and for the changes of one. */
const ROOM = 10_000_000
const ROOM_OF_ONE = 4_000_000

/**
 * What can be undone in each page. Editors come and go; a page keeps its changes for as long as the window is open, or
 * until others need the room.
 */
export const usePageHistories = defineStore('pageHistories', () => {
  /** The one that was left last stands at the end. */
  const pages = new Map<string, KeptPage>()
  /** A moment ago. */
  const left = new Map<string, LeftPage>()

  // Who signs out leaves no texts behind.
  watch(
    () => useVaultStore().activeVaultId,
    vaultId => {
      if (!vaultId) for (const map of [pages, left]) map.clear()
    },
    { flush: 'sync' },
  )

  /** Of several editors with one page, that counts in which somebody wrote last. */
  function keep(pageId: string, state: EditorState, html: PageHtml, writtenAt: number): void {
    if (latestOf(pageId) > writtenAt) return
    left.delete(pageId)
    left.set(pageId, { state, html, writtenAt })
    // The next page is shown first.
    requestIdleCallback(() => pack(pageId))
  }

  function latestOf(pageId: string): number {
    return (left.get(pageId) ?? pages.get(pageId))?.writtenAt ?? 0
  }

  function pack(pageId: string): void {
    const page = left.get(pageId)
    if (!page) return
    const { state, ...rest } = page
    left.delete(pageId)
    pages.delete(pageId)
    const packed = packHistory(state, ROOM_OF_ONE)
    if (packed) pages.set(pageId, { ...packed, ...rest })
    makeRoom()
  }

  function makeRoom(): void {
    let used = 0
    for (const [id, page] of [...pages].reverse()) {
      used += sizeOf(page)
      if (used > ROOM) pages.delete(id)
    }
  }

  /** The page as it is now, with what was done in it before. What others have changed since cannot be undone. */
  function open(pageId: string | null, html: PageHtml, schema: Schema): EditorState {
    pack(pageId ?? '')
    const kept = pages.get(pageId ?? '')
    if (!kept) return createPageState(parsePage(html, schema))

    const state = unpackHistory(kept, schema)
    if (kept.html === html) return state
    const transaction = comesFromElsewhere(state.tr)
    changeDocumentTo(transaction, parsePage(html, schema))
    return state.apply(transaction)
  }

  return {
    keep,
    open,
    writtenAt: (pageId: string | null): number => latestOf(pageId ?? ''),
    forget(pageId: string): void {
      for (const map of [pages, left]) map.delete(pageId)
    },
  }
})

function sizeOf({ page, changes, html }: KeptPage): number {
  return changes.reduce((size, change) => size + change.length, page.length + html.length)
}
