import { addDays, endOfDay, endOfMonth, endOfWeek, isSameDay, startOfDay, startOfMonth, startOfWeek } from 'date-fns'
import { extractDate, isAllDay, type Dated } from './dateObjects'

/** From the first moment of the first day to the last of the last. */
export interface CalendarRange {
  start: Date
  end: Date
}
export type CalendarView = 'day' | '4day' | 'week' | 'month'
/** From Sunday. */
export type WeekStart = 0 | 1 | 2 | 3 | 4 | 5 | 6

export function getCalendarRange(date: Date, view: CalendarView, weekStartsOn: WeekStart = 0): CalendarRange {
  const start = startOfDay(date)
  const end = endOfDay(date)
  if (view === '4day') return { start, end: addDays(end, 3) }
  if (view === 'week') return { start: startOfWeek(start, { weekStartsOn }), end: endOfWeek(end, { weekStartsOn }) }
  if (view === 'month') {
    return {
      start: startOfWeek(startOfMonth(start), { weekStartsOn }),
      end: endOfWeek(endOfMonth(end), { weekStartsOn }),
    }
  }
  return { start, end }
}

/** Whether an item covers the range, begins in it or ends in it. */
export function isInRange(item: Dated, range: CalendarRange): boolean {
  // As numbers: a calendar asks this of thousands, and comparing dates takes ten times as long.
  const start = extractDate(item.start)?.getTime()
  if (start === undefined) return false
  const end = extractDate(item.end)?.getTime() ?? start
  const first = range.start.getTime()
  const last = range.end.getTime()
  return (start <= first && end >= last) || (start >= first && start < last) || (end > first && end <= last)
}

/** Whether a calendar shows an item among the hours of a day, not above them. */
export function isTimedSameDay(item: Dated): boolean {
  const start = extractDate(item.start)
  const end = extractDate(item.end)
  if (start && end && !isSameDay(start, end)) return false
  return !isAllDay(item.start)
}

export function isDateInSpan(date: Date, span: { start?: Date | null; end?: Date | null }): boolean | null {
  if (!span.start) return null
  if (!span.end) return isSameDay(date, span.start)
  return isSameDay(date, span.start) || isSameDay(date, span.end) || (date > span.start && date < span.end)
}
