import { subDays } from 'date-fns'
import { extractDate, isAllDay, type Dated } from '@/shared/dates/dateObjects'
import { isTimedSameDay } from '@/shared/dates/ranges'
import type { CalendarItemTimes } from '@/shared/records'

/** When a calendar shows a dated record. An all-day end is stored as the day after the last day. */
export function calendarItemTimes(item: Dated): Omit<CalendarItemTimes, 'name'> {
  const startTime = extractDate(item.start) ?? new Date(NaN)
  const storedEnd = extractDate(item.end) ?? startTime
  const endTime = isAllDay(item.start) && isAllDay(item.end) ? subDays(storedEnd, 1) : storedEnd
  return {
    timed: isTimedSameDay(item),
    startObject: item.start ? { ...item.start } : null,
    endObject: item.end ? { ...item.end } : null,
    start: startTime.getTime(),
    startTime,
    end: endTime.getTime(),
    endTime,
  }
}
