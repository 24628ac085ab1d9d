import { addDays, startOfDay } from 'date-fns'
import { createTaskDateObject } from '../dates/dateObjects'
import type { QuickAddResult } from './QuickAddResult'

/** Whole days end with the day after the last one. */
export function wholeDays(first: Date, last: Date): Pick<QuickAddResult, 'start' | 'end'> {
  return { start: createTaskDateObject(startOfDay(first)), end: createTaskDateObject(addDays(startOfDay(last), 1)) }
}
