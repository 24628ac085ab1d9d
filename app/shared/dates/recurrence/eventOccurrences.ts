import { format, parseISO } from 'date-fns'
import { IntegrationType } from '../../constants'
import type { CalendarEvent, StoredDateObject, TaskDateObject } from '../../records'
import { toDayKey } from '../days'
import { deserializeTaskDateObject, extractDate, isAllDay } from '../dateObjects'
import type { CalendarRange } from '../ranges'
import { localDayNumber, localMidnight } from './dayNumbers'
import type { RecurringDays } from './RecurringDays'
import { recurringDaysOf } from './recurringDaysOf'
import { daysToEnd, shiftDateObjectToOccurrence } from './shiftDateObject'

/** A moved, changed or cancelled occurrence, by the day on which it would have been. */
export interface EventException {
  originalStartTime?: TaskDateObject | StoredDateObject | null
}

/** The occurrences that touch the range; those of timed events from the day before it to the day after. */
export function getRecurringEventInstances(
  event: CalendarEvent,
  range: CalendarRange,
  exceptions: readonly EventException[] = [],
): CalendarEvent[] {
  const recurringDays = eventRecurringDays(event)
  if (!recurringDays) return []

  const widenedBy = isAllDay(event.start) ? 0 : 1
  const first = localDayNumber(range.start) - widenedBy - extraDaysOf(event)
  const last = localDayNumber(range.end) + widenedBy
  const excepted = new Set(exceptions.map(originalDay))
  return recurringDays
    .between(first, last)
    .filter(day => !excepted.has(day))
    .map(day => createRecurringEventInstance(event.id, event, localMidnight(day)))
}

function originalDay(exception: EventException): number | null {
  const date = extractDate(deserializeTaskDateObject(exception.originalStartTime))
  return date && localDayNumber(date)
}

/** Whether an event comes again by a rule. One whose lines hold no readable rule is on its own day alone. */
export function isRecurringEvent(event: CalendarEvent): boolean {
  return eventRecurringDays(event) !== null
}

function eventRecurringDays(event: CalendarEvent): RecurringDays | null {
  return event.recurrence?.length && event.start ? recurringDaysOf(event.recurrence.join('\n'), event.start) : null
}

/** The days that an event goes on after its first. */
function extraDaysOf({ start, end }: CalendarEvent): number {
  if (!start || !end) return 0
  return isAllDay(end) ? Math.max(0, daysToEnd(start, end) - 1) : daysToEnd(start, end)
}

/** A recurring event as it is on one local calendar day. */
export function createRecurringEventInstance(
  parentId: string,
  event: CalendarEvent,
  occurrence: Date,
  extraDays = extraDaysOf(event),
): CalendarEvent {
  const day = localDayNumber(occurrence)
  const start = event.start && shiftDateObjectToOccurrence(event.start, day)
  const endDay = day + extraDays + (isAllDay(event.end) ? 1 : 0)
  return {
    ...event,
    id: occurrenceId(parentId, event, start),
    velnorRecurringId: parentId,
    recurrence: null,
    recurringEventId: event.remoteId,
    remoteId: null,
    status: 'new',
    start,
    originalStartTime: start,
    end: event.end && shiftDateObjectToOccurrence(event.end, endDay),
  }
}

function occurrenceId(parentId: string, event: CalendarEvent, start: TaskDateObject | null | undefined): string {
  if (event.integrationType !== IntegrationType.GOOGLE_CALENDAR) return crypto.randomUUID()
  return `${parentId}_${formatInstanceDate(start)}`
}

/** How many occurrences of a counted rule are still to come after a day. */
export function remainingOccurrences(event: CalendarEvent, date: Date): number {
  const days = eventRecurringDays(event)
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
