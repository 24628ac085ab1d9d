import { isEqual, isValid, parseISO, set, startOfDay } from 'date-fns'
import { createTaskDateObject } from '../dates/dateObjects'
import type { QuickAddResult } from './QuickAddResult'
import { wholeDays } from './wholeDays'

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
  if (!start || !end) return day ? wholeDays(day, day) : { start: null, end: null }
  const lastMinute = set(end, { hours: 23, minutes: 59, seconds: 0, milliseconds: 0 })
  if (isEqual(start, startOfDay(start)) && isEqual(end, lastMinute)) return wholeDays(start, end)
  return { start: createTaskDateObject(null, start), end: createTaskDateObject(null, end) }
}
