import type { Editor } from '@tiptap/core'
import { joinBackward, joinForward } from '@tiptap/pm/commands'
import { Selection, TextSelection } from '@tiptap/pm/state'

/**
 * Backspace and Delete beside a block that no line can join, such as a table, lead into it. The engine would select the
 * whole block, and whatever is typed next would take the place of its text.
 */
export function enterBlock({ state, view }: Editor, direction: -1 | 1): boolean {
  const { $from, empty } = state.selection
  const { content, type } = $from.parent
  const isAtEdge = empty && content.size > 0 && $from.parentOffset === (direction > 0 ? content.size : 0)
  // Between two blocks there is no line. A heading becomes a paragraph first, and the line of a list leaves it.
  if (!isAtEdge || $from.depth === 0 || (direction < 0 && ($from.depth > 1 || type.name === 'heading'))) return false
  if ((direction > 0 ? joinForward : joinBackward)(state)) return false

  const edge = state.doc.resolve(direction > 0 ? $from.after() : $from.before())
  const beside = Selection.findFrom(edge, direction)
  const isInCell = beside && $from.node($from.sharedDepth(beside.from) + 1).type.name.startsWith('table')
  if (!(beside instanceof TextSelection) || isInCell) return false
  view.dispatch(state.tr.setSelection(beside).scrollIntoView())
  return true
}
