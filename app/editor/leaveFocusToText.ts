import type { Editor } from '@tiptap/core'

/**
 * Called when a node with a text field is removed. If the field had the focus, as when the insertion of the node is
 * undone, the page gets it, so that the next keys are not lost.
 */
export function leaveFocusToText(editor: Editor, node: HTMLElement): void {
  if (!node.contains(document.activeElement)) return
  queueMicrotask(() => {
    if (document.activeElement === document.body && !editor.isDestroyed) editor.view.focus()
  })
}
