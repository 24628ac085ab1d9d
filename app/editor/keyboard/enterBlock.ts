import type { Editor } from '@tiptap/core'
import { joinBackward, joinForward } from '@tiptap/pm/commands'
import { NodeSelection, Selection, TextSelection } from '@tiptap/pm/state'
import { cellAround } from '@tiptap/pm/tables'
import { isInList } from '../lists/insertBesideList'
import { isQuoteBetween } from '../lists/joinLines'

/**
 * Backspace and Delete next to a block that cannot be joined with the line, such as a quote, move the caret into it.
 * The engine would select the whole block, and the next letter would replace it. A picture, a diagram or a formula is
 * selected, and only the next press deletes it.
 */
export function enterBlock({ state, view }: Editor, direction: -1 | 1): boolean {
  const { $from, empty } = state.selection
  const { content, type } = $from.parent
  const isAtEdge = empty && content.size > 0 && $from.parentOffset === (direction > 0 ? content.size : 0)
  // At depth 0 the caret is between two blocks, not in a line. Backspace in a heading or list has other meanings first:
  // the heading becomes a paragraph, the line leaves its list.
  if (!isAtEdge || $from.depth === 0 || (direction < 0 && type.name === 'heading')) return false
  const edge = state.doc.resolve(direction > 0 ? $from.after() : $from.before())
  const beside = Selection.findFrom(edge, direction)
  if (beside instanceof NodeSelection && beside.$from.sameParent(edge)) {
    view.dispatch(state.tr.setSelection(beside).scrollIntoView())
    return true
  }
  if (direction < 0 && $from.depth > 1) return false
  // The engine would pull the line below into a quote, also below a table that ends it, or out of it or a list.
  const isApart =
    beside &&
    (direction > 0
      ? isQuoteBetween($from, beside.$from) || (type.spec.code && isInList(beside.$from))
      : cellAround(beside.$from))
  if (!isApart && (direction > 0 ? joinForward : joinBackward)(state)) return false

  const isInCell = beside && $from.node($from.sharedDepth(beside.from) + 1).type.name.startsWith('table')
  if (!beside || isInCell || !(isApart || beside instanceof TextSelection)) return false
  view.dispatch(state.tr.setSelection(beside).scrollIntoView())
  return true
}
