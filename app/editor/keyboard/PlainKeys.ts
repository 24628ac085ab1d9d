import { Extension, isMacOS, type Editor } from '@tiptap/core'
import { NodeSelection } from '@tiptap/pm/state'

/**
 * Keys that do what the key alone does. Deleting by words does so at the end of a line, where the engine would join
 * lines without regard to lists and tasks. Pages have no line breaks, so that one begins a line as well.
 */
export const PlainKeys = Extension.create({
  name: 'plainKeys',
  priority: 1000,

  addKeyboardShortcuts() {
    const { editor } = this
    const backspace = () => isAtEdge(editor, 0) && press(editor, 'Backspace')
    const remove = () => isAtEdge(editor, editor.state.selection.$from.parent.content.size) && press(editor, 'Delete')
    return {
      Enter: () => openOrPass(editor),
      'Shift-Enter': () => press(editor, 'Enter'),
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

function press({ view }: Editor, key: string): boolean {
  const event = new KeyboardEvent('keydown', { key })
  return view.someProp('handleKeyDown', handle => handle(view, event)) ?? false
}

/** A selected mention opens, as with Space. Other selected things in a line stay, and the line breaks behind them. */
function openOrPass(editor: Editor): boolean {
  const { selection } = editor.state
  if (!(selection instanceof NodeSelection) || !selection.node.isInline) return false
  return press(editor, ' ') || !editor.commands.setTextSelection(selection.to)
}
