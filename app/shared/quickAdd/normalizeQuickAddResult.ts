import { addDays, isEqual, isValid, parseISO, set, startOfDay } from 'date-fns'
import { createTaskDateObject } from '../dates/dateObjects'
import type { QuickAddResult } from './QuickAddResult'

const lastMinute = { hours: 23, minutes: 59 }

/** Reads a reply of the local assistant or of the backend, which have different names for the same things. */
export function normalizeQuickAddResult(reply: object): QuickAddResult {
  const fields: Record<string, unknown> = { ...reply }
  const textOf = (...names: string[]) =>
    names.map(name => fields[name]).find((value): value is string => typeof value === 'string' && value !== '') ?? null
  const labels: unknown = fields['labels'] ?? fields['labelsList']
  const [start, end] = [textOf('start_time', 'start'), textOf('end_time', 'end')]

  return {
    ...fields,
    labels: Array.isArray(labels) ? labels.filter(label => typeof label === 'string') : [],
    title: textOf('title', 'text') ?? '',
    start_time: start,
    end_time: end,
    recurrence: textOf('recurrence', 'rrule'),
    ...datesOf(readDate(start), readDate(end), readDate(textOf('date'))),
  }
}

function readDate(text: string | null): Date | null {
  const date = parseISO(text ?? '')
  return isValid(date) ? date : null
}

function datesOf(start: Date | null, end: Date | null, day: Date | null): Pick<QuickAddResult, 'start' | 'end'> {
  const isTimed = start && end && !(isEqual(start, startOfDay(start)) && isEqual(end, set(startOfDay(end), lastMinute)))
  if (isTimed) return { start: createTaskDateObject(null, start), end: createTaskDateObject(null, end) }
  const [first, last] = start && end ? [start, end] : [day, day]
  // Whole days end with the day after the last one.
  return { start: createTaskDateObject(first), end: createTaskDateObject(last && addDays(startOfDay(last), 1)) }
}
