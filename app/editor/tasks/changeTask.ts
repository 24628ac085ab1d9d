import type { Editor } from '@tiptap/core'
import { isSameDay } from 'date-fns'
import type { TaskNodeAttributes } from '@/entities/task/TaskEntityService'
import { parseStoredDate } from '@/shared/dates'

/**
 * Sets the given attributes of a task. Those that already have the value are left alone, so that no empty undo step is
 * made.
 */
export function changeTask({ state, view }: Editor, position: number, change: Partial<TaskNodeAttributes>): void {
  const { tr } = state
  const current = state.doc.nodeAt(position)?.attrs ?? {}
  for (const [name, value] of Object.entries(change)) {
    if (value !== undefined && !isSameValue(value, current[name])) tr.setNodeAttribute(position, name, value)
  }
  if (tr.docChanged) view.dispatch(tr)
}

/**
 * Whether two values mean the same. A date without a time may have been stored with different hours: then only the day
 * is compared.
 */
function isSameValue(value: unknown, current: unknown): boolean {
  if (value === current) return true
  const [day, currentDay] = [value, current].map(given => typeof given === 'string' && parseStoredDate(given)?.date)
  return Boolean(day && currentDay && isSameDay(day, currentDay))
}
