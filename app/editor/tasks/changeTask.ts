import type { Editor } from '@tiptap/core'
import { isSameDay } from 'date-fns'
import type { TaskNodeAttributes } from '@/entities/task/TaskEntityService'
import { parseStoredDate } from '@/shared/dates'

/** Attributes that are not given stay; those that stay the same are no change that could be undone. */
export function changeTask({ state, view }: Editor, position: number, change: Partial<TaskNodeAttributes>): void {
  const { tr } = state
  const current = state.doc.nodeAt(position)?.attrs ?? {}
  for (const [name, value] of Object.entries(change)) {
    if (value !== undefined && !isSameValue(value, current[name])) tr.setNodeAttribute(position, name, value)
  }
  if (tr.docChanged) view.dispatch(tr)
}

/** Of a date without a time only the day counts, whatever moment of it was written down. */
function isSameValue(value: unknown, current: unknown): boolean {
  if (value === current) return true
  const [day, currentDay] = [value, current].map(given => typeof given === 'string' && parseStoredDate(given)?.date)
  return Boolean(day && currentDay && isSameDay(day, currentDay))
}
