import type { Editor } from '@tiptap/core'

/** For a node that goes while somebody writes in its field, as when it is undone: the next keys are for the page. */
export function leaveFocusToText(editor: Editor, node: HTMLElement): void {
  if (!node.contains(document.activeElement)) return
  queueMicrotask(() => {
    if (document.activeElement === document.body && !editor.isDestroyed) editor.view.focus()
  })
}
