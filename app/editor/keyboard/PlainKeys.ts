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
      Enter: () => openSelected(editor) || passSelected(editor),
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

/** Enter opens a link to a page, event or issue if nothing else is selected, and puts the caret behind it. */
function openSelected({ commands, state: { doc, selection }, view }: Editor): boolean {
  const { empty, from, to } = selection
  const dom = empty || doc.nodeAt(from)?.nodeSize !== to - from ? null : view.nodeDOM(from)
  const link = dom instanceof Element ? dom.querySelector<HTMLElement>('[role="link"]') : null
  if (!link) return false
  commands.setTextSelection(to)
  link.click()
  return true
}

/** Behind another selected element, such as a formula, Enter begins a new line; the element is not deleted. */
function passSelected({ commands, state: { selection } }: Editor): boolean {
  const isElement = selection instanceof NodeSelection && selection.node.isInline
  return isElement && !commands.setTextSelection(selection.to)
}
