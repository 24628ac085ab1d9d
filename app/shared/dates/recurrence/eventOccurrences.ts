import { addDays, format, isSameDay, parseISO, startOfDay } from 'date-fns'
import { minBy } from 'lodash-es'
import type { CalendarEvent, TaskDateObject } from '../../records'
import { toDayKey } from '../days'
import { extractDate, isAllDay } from '../dateObjects'
import { getCalendarRange, type CalendarRange } from '../ranges'
import { localDayNumber } from './dayNumbers'
import { EventSeries, type Series } from './EventSeries'
import { daysToEnd, shiftDateObjectToLocalDay } from './shiftDateObject'
import { originalStartOf, stretchesOf, type EventException } from './stretchesOf'

/** The occurrences that touch the range; those of timed events from the day before it to the day after. */
export function getRecurringEventInstances(
  event: CalendarEvent,
  range: CalendarRange,
  exceptions: readonly EventException[] = [],
): CalendarEvent[] {
  const series = EventSeries.of(event)
  if (!series) return []

  const widenedBy = isAllDay(event.start) ? 0 : 1
  const first = localDayNumber(range.start) - widenedBy
  const last = localDayNumber(range.end) + widenedBy
  const excepted = new Set(exceptions.map(exception => series.dayOf(originalStartOf(exception))))
  return stretchesOf(event, series, exceptions).flatMap(({ model, firstDay, lastDay, movedDays, move }) => {
    const from = Math.max(firstDay, first - extraDaysOf(model) - movedDays)
    const to = Math.min(lastDay, last - movedDays)
    if (from > to) return []
    return series.between(from, to, excepted).map(at => instanceAt(event.id, model, move(at), at, series))
  })
}

/**
 * Finds an occurrence by the id that it had in its series, such as "standup_20240305T090000Z", also if it was changed
 * since.
 */
export function findOccurrence(
  id: string,
  byId: (id: string) => CalendarEvent | null,
  byParentId: (seriesId: string) => CalendarEvent[],
): CalendarEvent | null {
  const [, seriesId = '', when = ''] = /^(.+)_(\d{8}(?:T\d{6}Z)?)$/.exec(id) ?? []
  const series = byId(seriesId)
  const date = parseInstanceDate(when)
  if (!series || !date) return null
  const exceptions = byParentId(series.id)
  const found = [...exceptions, ...getRecurringEventInstances(series, getCalendarRange(date, 'day'), exceptions)]
  // If the series has moved to another hour since, no occurrence has exactly this time. The closest one on that day is
  // meant.
  const distance = ({ originalStartTime }: CalendarEvent) => Math.abs(Number(extractDate(originalStartTime)) - +date)
  const onDay = found.filter(({ originalStartTime }) => isSameDay(extractDate(originalStartTime) ?? 0, date))
  return minBy(onDay, distance) ?? null
}

/** Whether an event comes again. One whose lines hold no readable rule or date is on its own day alone. */
export function isRecurringEvent(event: Series): boolean {
  return Boolean(event.recurrence) && EventSeries.of(event) !== null
}

/** The days that an event goes on after its first. */
function extraDaysOf({ start, end }: CalendarEvent): number {
  if (!start || !end) return 0
  return isAllDay(end) ? Math.max(0, daysToEnd(start, end) - 1) : daysToEnd(start, end)
}

/** A recurring event as it is on one local calendar day. */
export function createRecurringEventInstance(parentId: string, event: CalendarEvent, occurrence: Date): CalendarEvent {
  const start = event.start && extractDate(shiftDateObjectToLocalDay(event.start, occurrence))
  return instanceAt(parentId, event, start ?? occurrence)
}

/** Its id is the same whenever it is worked out, so that pages can name it. */
function instanceAt(
  parentId: string,
  event: CalendarEvent,
  moment: Date,
  original = moment,
  series = EventSeries.of(event),
): CalendarEvent {
  const at = (date: Date) => (isAllDay(event.start) ? { date, dateTime: null } : { date: null, dateTime: date })
  const start = { ...event.start, ...at(moment) }
  const originalStartTime = { ...event.start, ...at(original) }
  const end = isAllDay(start) ? startOfDay(addDays(moment, extraDaysOf(event) + 1)) : endFrom(moment, event, series)
  return {
    ...event,
    id: `${parentId}_${formatInstanceDate(originalStartTime)}`,
    velnorRecurringId: parentId,
    recurrence: null,
    recurringEventId: event.remoteId,
    remoteId: null,
    status: 'new',
    start,
    originalStartTime,
    end: event.end && { ...event.end, ...at(end) },
  }
}

/** A night shift ends at six, also in the night in which the clocks are changed. */
function endFrom(moment: Date, event: CalendarEvent, series: EventSeries | null): Date {
  const [start, end] = [extractDate(event.start) ?? moment, extractDate(event.end) ?? moment]
  const length = end.getTime() - start.getTime()
  return series?.isAtNight(length) ? series.moveAlike(end, start, moment) : new Date(moment.getTime() + length)
}

/** How many occurrences of a counted rule are still to come after a day. */
export function remainingOccurrences(event: CalendarEvent, date: Date): number {
  const days = EventSeries.of(event)?.days
  return days ? days.count - days.countUntil(localDayNumber(date)) : 0
}

/** As Google Calendar writes it at the end of an occurrence's id: "20240108", or "20240108T090000Z" in UTC. */
export function formatInstanceDate(dateObject: TaskDateObject | null | undefined): string {
  if (dateObject?.date) return toDayKey(dateObject.date).replaceAll('-', '')
  return dateObject?.dateTime?.toISOString().replace(/[-:]|\.\d+/g, '') ?? ''
}

/** The moment that `formatInstanceDate` wrote, or local midnight of the day. */
export function parseInstanceDate(text: string): Date | null {
  return text ? parseISO(text) : null
}

export function localInstanceId(id: string, date: Date): string {
  return `${id}_${format(date, "yyyyMMdd'T'HHmmss")}`
}
