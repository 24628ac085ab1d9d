import { closeHistory, isHistoryTransaction } from '@tiptap/pm/history'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { typedDateOf } from './dateMarks'
import { hasInheritedDate } from './inheritedDates'

/**
 * Somebody names a date in a task and goes on without taking it. Then the task does not keep that of the line above
 * beside those words. Undo brings it back.
 */
export function dropInheritedDate(state: EditorState, task: number): Transaction | null {
  if (!hasInheritedDate(state, task) || !state.doc.nodeAt(task)?.attrs.start) return null
  const tr = closeHistory(state.tr)
  for (const name of ['start', 'end', 'rrule']) tr.setNodeAttribute(task, name, null)
  return tr
}

/** Does so when the caret leaves the words that name a date, and not when it goes with them into the second half. */
export function dropDateOfLeftTask(
  transactions: readonly Transaction[],
  before: EditorState,
  after: EditorState,
): Transaction | null {
  const date = typedDateOf(before)
  if (!date || transactions.some(isHistoryTransaction)) return null
  const $date = after.doc.resolve(transactions.reduce((at, { mapping }) => mapping.map(at), date.from))
  return $date.sameParent(after.selection.$head) ? null : dropInheritedDate(after, $date.start() - 1)
}

/** The position of the task whose words name a date. */
export function typedTask(state: EditorState): number | null {
  const date = typedDateOf(state)
  return date ? state.doc.resolve(date.from).before() : null
}

export function isCaretIn({ selection: { $head } }: EditorState, task: number): boolean {
  return $head.depth > 0 && $head.before() === task
}
