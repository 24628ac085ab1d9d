import { posToDOMRect } from '@tiptap/core'
import type { EditorView } from '@tiptap/pm/view'

/** A range of the text to which a list or menu is attached. It follows when the page scrolls. */
export function anchorAt(view: EditorView, from: number, to = from) {
  return anchorOf(view, () => posToDOMRect(view, from, to))
}

/** Where the letter before that place ends. What comes after the last one of a task is the other end of its line. */
export function anchorBehind(view: EditorView, position: number) {
  return anchorOf(view, () => {
    // Who takes a suggestion shortens the text before the list is gone.
    const { left, top, bottom } = view.coordsAtPos(Math.min(position, view.state.doc.content.size), -1)
    return new DOMRect(left, top, 0, bottom - top)
  })
}

function anchorOf(view: EditorView, measure: () => DOMRect) {
  let last = new DOMRect()
  return {
    contextElement: view.dom,
    getBoundingClientRect() {
      if (!view.isDestroyed) last = measure()
      return last
    },
  }
}
