import { Extension, isMacOS, type Editor } from '@tiptap/core'
import { NodeSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/**
 * Some keys with a modifier do the same as without it:
 *
 * - Shift+Enter begins a new line like Enter, because pages have no line breaks within a paragraph.
 * - Ctrl+Backspace deletes a word. At the start of a line it joins lines, and must do so by the rules for lists and tasks
 *   that Backspace follows. The engine would ignore them. The same holds for Ctrl+Delete at the end.
 */
export const PlainKeys = Extension.create({
  name: 'plainKeys',
  priority: 1000,

  addKeyboardShortcuts() {
    const { editor } = this
    const backspace = () => isAtEdge(editor, 0) && pressKey(editor.view, 'Backspace')
    const remove = () =>
      isAtEdge(editor, editor.state.selection.$from.parent.content.size) && pressKey(editor.view, 'Delete')
    return {
      Enter: () => openOrPass(editor),
      'Shift-Enter': () => pressKey(editor.view, 'Enter'),
      'Shift-Backspace': backspace,
      'Mod-Backspace': backspace,
      'Mod-Delete': remove,
      ...(isMacOS() && { 'Alt-Backspace': backspace, 'Alt-Delete': remove }),
    }
  },
})

function isAtEdge({ state: { selection } }: Editor, offset: number): boolean {
  return selection.empty && selection.$from.parentOffset === offset
}

export function pressKey(view: EditorView, key: string): boolean {
  const event = new KeyboardEvent('keydown', { key })
  return view.someProp('handleKeyDown', handle => handle(view, event)) ?? false
}

/**
 * Enter opens a selected link to a page, event or issue, as Space does. Behind another selected node, such as a
 * formula, it begins a new line; the node is not deleted.
 */
function openOrPass(editor: Editor): boolean {
  const { selection } = editor.state
  if (!(selection instanceof NodeSelection) || !selection.node.isInline) return false
  return pressKey(editor.view, ' ') || !editor.commands.setTextSelection(selection.to)
}
