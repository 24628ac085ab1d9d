import { closeHistory, isHistoryTransaction } from '@tiptap/pm/history'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { spanWithoutTimes } from '@/entities/task/taskDates'
import { formatStoredDate, isAllDay } from '@/shared/dates'
import { taskOf } from '../taskOf'
import { typedDateOf } from './dateMarks'
import { hasInheritedDate } from './inheritedDates'

/**
 * Somebody names a date in a task and goes on without taking it. Then the task does not keep that of the line above
 * beside those words, or only its day. Undo brings it back.
 */
export function dropInheritedDate(state: EditorState, pos: number, keepsDay = false): Transaction | null {
  const task = hasInheritedDate(state, pos) ? taskOf(state.doc.nodeAt(pos)!) : null
  if (!task?.start || (keepsDay && isAllDay(task.start) && !task.rrule)) return null
  const { start, end } = keepsDay ? spanWithoutTimes(task) : {}
  const dates = { start: formatStoredDate(start), end: formatStoredDate(end), rrule: null }
  const tr = closeHistory(state.tr)
  for (const [name, value] of Object.entries(dates)) tr.setNodeAttribute(pos, name, value)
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
  const isLeft = !$date.sameParent(after.selection.$head)
  return isLeft ? dropInheritedDate(after, $date.start() - 1, date.suggestion.keepsDay) : null
}

/** The position of the task whose words name a date. */
export function typedTask(state: EditorState): number | null {
  const date = typedDateOf(state)
  return date ? state.doc.resolve(date.from).before() : null
}

export function isCaretIn({ selection: { $head } }: EditorState, task: number): boolean {
  return $head.depth > 0 && $head.before() === task
}
