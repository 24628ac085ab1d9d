import { posToDOMRect } from '@tiptap/core'
import type { EditorView } from '@tiptap/pm/view'

/** A range of the text to which a list or menu is attached. It follows when the page scrolls. */
export function anchorAt(view: EditorView, from: number, to = from) {
  let last = new DOMRect()
  return {
    contextElement: view.dom,
    getBoundingClientRect() {
      if (!view.isDestroyed) last = posToDOMRect(view, from, to)
      return last
    },
  }
}
