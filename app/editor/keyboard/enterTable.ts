import type { Editor } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'

/**
 * Backspace below a table and Delete above it lead into its nearest cell. The engine would select all of them, and
 * whatever is typed next would empty the table.
 */
export function enterTable({ state, view }: Editor, direction: -1 | 1): boolean {
  const { $from, empty } = state.selection
  const { content, type } = $from.parent
  const isAtEdge = empty && content.size > 0 && $from.parentOffset === (direction > 0 ? content.size : 0)
  // A heading becomes a paragraph first, and the line of a list leaves it.
  if (!isAtEdge || (direction < 0 && ($from.depth > 1 || type.name === 'heading'))) return false

  const edge = state.doc.resolve(direction > 0 ? $from.after() : $from.before())
  const beside = Selection.findFrom(edge, direction)
  const outermost = beside?.$from.node($from.sharedDepth(beside.from) + 1)
  if (outermost?.type.name !== 'table') return false
  view.dispatch(state.tr.setSelection(beside!).scrollIntoView())
  return true
}
