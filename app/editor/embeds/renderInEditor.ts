import type { Editor } from '@tiptap/vue-3'
import { h, render, type VNode } from 'vue'

/**
 * Draws a component into an element of the editor, with access to the application's services. Returns a function that
 * removes it.
 */
export function renderInEditor(editor: Editor, element: HTMLElement, draw: () => VNode): () => void {
  const root = h(draw)
  root.appContext = editor.appContext
  render(root, element)
  return () => render(null, element)
}
