import type { TaskDateObject } from '../../records'
import { extractDate, isAllDay } from '../dateObjects'
import { dayNumberInZone } from './dayNumbers'
import { readRule, type Rule } from './readRule'
import { RecurringDays } from './RecurringDays'

interface ReadRecurrence {
  rule: Rule | null
  byStartDay: Map<number, RecurringDays>
}

/**
 * An agenda asks for the next day of every repeating task of a vault, again and again, and most of them share a
 * few rules.
 */
const timed = new Map<string, ReadRecurrence>()
const allDay = new Map<string, ReadRecurrence>()
const largestCache = 10_000

/**
 * The days of a recurrence's lines for an item that starts then; null when there is no readable rule.
 * They are the days of the zone, or of the device.
 */
export function recurringDaysOf(
  recurrence: string,
  start: TaskDateObject,
  timeZone: string | null = null,
): RecurringDays | null {
  const date = extractDate(start)
  if (!date) return null

  const { rule, byStartDay } = readRecurrence(recurrence, isAllDay(start), timeZone)
  if (!rule) return null
  const startDay = dayNumberInZone(date, timeZone)
  const known = byStartDay.get(startDay)
  if (known) return known

  const days = new RecurringDays(rule, startDay)
  byStartDay.set(startDay, days)
  return days
}

function readRecurrence(recurrence: string, isAllDay: boolean, timeZone: string | null): ReadRecurrence {
  const cache = isAllDay ? allDay : timed
  const key = timeZone ? `${timeZone} ${recurrence}` : recurrence
  const known = cache.get(key)
  if (known) return known

  if (cache.size >= largestCache) cache.clear()
  const read = {
    rule: readRule(recurrence.split(/\r?\n/), isAllDay, timeZone),
    byStartDay: new Map<number, RecurringDays>(),
  }
  cache.set(key, read)
  return read
}
