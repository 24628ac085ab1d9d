import { addDays, startOfDay } from 'date-fns'
import { isAllDay, toDayKey, type CalendarRange } from '@/shared/dates'
import type { CalendarItemTimes } from '@/shared/records'

/** Every entry under each day of the range that it touches: those of the whole day first, the others by their start. */
export function entriesByDay<Entry extends CalendarItemTimes>(
  entries: readonly Entry[],
  range: CalendarRange,
): Map<string, Entry[]> {
  const rank = (entry: Entry) => (isAllDay(entry.startObject) ? Number.MIN_SAFE_INTEGER : entry.start)
  const byDay = new Map<string, Entry[]>()
  for (const entry of entries.toSorted((a, b) => rank(a) - rank(b))) {
    // What ends at midnight does not touch the next day.
    const end = isAllDay(entry.startObject) ? entry.end : entry.end - 1
    const last = Math.min(Math.max(end, entry.start), range.end.getTime())
    for (let day = startOfDay(Math.max(entry.start, +range.start)); +day <= last; day = startOfDay(addDays(day, 1))) {
      const listed = byDay.get(toDayKey(day))
      if (listed) listed.push(entry)
      else byDay.set(toDayKey(day), [entry])
    }
  }
  return byDay
}
