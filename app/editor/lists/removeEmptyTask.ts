import type { Editor } from '@tiptap/core'
import { Selection, TextSelection } from '@tiptap/pm/state'
import { TASK_NODE } from '@/shared/pageHtml'
import { removeFirstItem } from './joinLines'

/**
 * Where the caret's line and the one before or behind it would be joined, and the upper one is an empty task, that is
 * removed. The words of the lower one would get its date.
 */
export function removeEmptyTask({ state, view }: Editor, direction: -1 | 1): boolean {
  const { doc, selection, tr } = state
  const { $from, empty } = selection
  const other = Selection.findFrom(doc.resolve(direction > 0 ? $from.after() : $from.before()), direction)
  if (!empty || !(other instanceof TextSelection)) return false

  const [$upper, $lower] = direction > 0 ? [$from, other.$from] : [other.$from, $from]
  const isEmptyTask = $upper.parent.type.name === TASK_NODE && $upper.parent.childCount === 0
  if (!isEmptyTask || $lower.parent.childCount === 0) return false
  if ($upper.node(-1).childCount > 1) {
    // The first line below it takes its place.
    removeFirstItem(tr, $lower)
    tr.replaceWith($upper.before(), $upper.after(), $lower.parent)
    tr.setSelection(TextSelection.create(tr.doc, $upper.pos))
  } else tr.deleteRange($upper.before(-1), $upper.after(-1))
  view.dispatch(tr.scrollIntoView())
  return true
}
