import type { Editor } from '@tiptap/vue-3'
import { h, render, type VNode } from 'vue'

/** Draws into an element of the editor, with the services around it. Returns what ends it. */
export function renderInEditor(editor: Editor, element: HTMLElement, draw: () => VNode): () => void {
  const root = h(draw)
  root.appContext = editor.appContext
  render(root, element)
  return () => render(null, element)
}
