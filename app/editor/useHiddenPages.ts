import { defineStore } from 'pinia'
import { shallowReactive, watch } from 'vue'
import { useDocumentStore } from '@/store'
import type { EditorController } from './EditorController'

const MOST = 3

/** The editors of the pages that were left last. They stay drawn, so that these pages are back at once, with undo. */
export const useHiddenPages = defineStore('hiddenPages', () => {
  /** By page id, in the order in which the pages were left. */
  const editors = shallowReactive(new Map<string, EditorController>())

  function drop(pageId: string): void {
    editors.get(pageId)?.destroy()
    editors.delete(pageId)
  }

  // When a page is deleted, or its vault is left or locked, no text of it may stay in memory.
  watch(
    () => [...editors.keys()].filter(pageId => !useDocumentStore().byId(pageId)),
    gone => gone.forEach(drop),
    { flush: 'sync' },
  )

  function hide(editor: EditorController): void {
    const { documentId, services } = editor.context
    const text = editor.editor.view.dom
    // The field of a formula, for example, would still be open when the page comes back.
    const isFieldOpen = text !== document.activeElement && text.contains(document.activeElement)
    if (!documentId || isFieldOpen || services.utils.isMobile) return editor.destroy()

    text.blur()
    editor.hide()
    // Another tab shows the page too.
    if (services.events.isHeard(`editor:${documentId}:update-task`)) return editor.destroy()
    editors.set(documentId, editor)
    // Not at once: the oldest may be the page that comes next.
    requestIdleCallback(() => void (editors.size > MOST && drop(editors.keys().next().value!)))
  }

  function take(pageId: string | null): EditorController | undefined {
    const editor = editors.get(pageId ?? '')
    editors.delete(pageId ?? '')
    return editor
  }

  return { hide, take }
})
