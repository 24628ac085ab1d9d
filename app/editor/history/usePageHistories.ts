import { redoDepth } from '@tiptap/pm/history'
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

interface UnpackedPage {
  state: EditorState
  /** The text when the editor left the page. */
  html: PageHtml
  writtenAt: number
}
type PackedPage = PackedHistory & Omit<UnpackedPage, 'state'>

/** Most characters for the histories of all pages together, and for that of one. */
const ROOM = 10_000_000
const ROOM_OF_ONE = 4_000_000

/**
 * The undo history of each page, which outlives its editor: a person can close a tab, open the page again and still
 * undo.
 *
 * An editor that leaves a page or is destroyed calls `keep`. In the next idle moment its history is turned into text
 * (`packHistory`), since the editor's own objects would hold a lot of memory. `open` turns it back for the next editor.
 * All histories are dropped when the window is closed or the person signs out; the oldest go earlier if there are too
 * many.
 */
export const usePageHistories = defineStore('pageHistories', () => {
  /** By page id, in the order in which the pages were left. */
  const packed = new Map<string, PackedPage>()
  /** Histories that wait for the idle moment in which they are packed. */
  const unpacked = new Map<string, UnpackedPage>()

  // After signing out, no text of the vault may stay in memory.
  watch(
    () => useVaultStore().activeVaultId,
    vaultId => {
      if (!vaultId) for (const map of [packed, unpacked]) map.clear()
    },
    { flush: 'sync' },
  )

  /** Two editors can show the same page. The history of the one in which somebody wrote last is kept. */
  function keep(pageId: string, state: EditorState, html: PageHtml, writtenAt: number): void {
    if (latestOf(pageId) > writtenAt) return
    unpacked.delete(pageId)
    unpacked.set(pageId, { state, html, writtenAt })
    // Packing takes a while and must not delay the page that is opened next.
    requestIdleCallback(() => pack(pageId))
  }

  function latestOf(pageId: string): number {
    return (unpacked.get(pageId) ?? packed.get(pageId))?.writtenAt ?? 0
  }

  function pack(pageId: string): void {
    const page = unpacked.get(pageId)
    if (!page) return
    const { state, ...rest } = page
    unpacked.delete(pageId)
    packed.delete(pageId)
    const history = packHistory(state, ROOM_OF_ONE)
    if (history) packed.set(pageId, { ...history, ...rest })
    makeRoom()
  }

  function makeRoom(): void {
    let used = 0
    for (const [id, page] of [...packed].reverse()) {
      used += sizeOf(page)
      if (used > ROOM) packed.delete(id)
    }
  }

  /**
   * The state with which an editor shows a page: its present text and its undo history. What others have changed since
   * the page was left is taken in, but cannot be undone here.
   */
  function open(pageId: string | null, html: PageHtml, schema: Schema): EditorState {
    pack(pageId ?? '')
    const kept = packed.get(pageId ?? '')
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
    /** For a page that no editor shows: whether something can be redone in it. */
    hasUndone(pageId: string): boolean {
      const state = unpacked.get(pageId)?.state
      return state ? Number(redoDepth(state)) > 0 : Boolean(packed.get(pageId)?.undone)
    },
    forget(pageId: string): void {
      for (const map of [packed, unpacked]) map.delete(pageId)
    },
  }
})

function sizeOf({ page, changes, html }: PackedPage): number {
  return changes.reduce((size, change) => size + change.length, page.length + html.length)
}
