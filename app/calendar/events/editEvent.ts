import { differenceInCalendarDays, differenceInMinutes } from 'date-fns'
import { isEqual, pickBy } from 'lodash-es'
import type { EventChange } from '@/entities/event/EventEntityService'
import { isOfGoogle } from '@/entities/event/googleChanges'
import { clockInZone, extractDate, formatInstanceDate, momentInZone, parseInstanceDate } from '@/shared/dates'
import { DAY, dayNumberInZone, localMidnight, type DayNumber } from '@/shared/dates/recurrence/dayNumbers'
import type { CalendarEvent, TaskDateObject } from '@/shared/records'
import { isRule } from './EventDraft'

export type Scope = 'one' | 'all'
type DateObject = TaskDateObject | null | undefined

export interface EventEdit {
  event: CalendarEvent
  /** For one day of a series: the series, and the other days of it that were changed. */
  series: CalendarEvent | null
  exceptions: CalendarEvent[]
  scope: Scope
  changes: Omit<EventChange, 'id'>
  /** Undefined if the rule stays as it is. */
  rule?: string | null
}

/** The records to save for an edit of an event, in an order in which none is lost. */
export function editEvent(edit: EventEdit): EventChange[] {
  const { event, series, scope, changes } = edit
  if (!series) return editSeries({ ...edit, series: event })
  if (scope === 'all') return editSeries({ ...edit, series })
  // Google makes the exception to the series itself.
  if (event.status !== 'new' || isOfGoogle(event)) return [{ id: event.id, ...changes }]

  const own = { id: crypto.randomUUID(), status: 'confirmed', filepath: null, linkedDocumentId: null } as const
  return [{ ...event, ...own, ...changes }, withoutOccurrence(series, event)]
}

/**
 * Leaves one day out of a series. That has to stand in the series itself, whose file knows nothing of the other events.
 */
export function withoutOccurrence(series: CalendarEvent, { originalStartTime }: CalendarEvent): EventChange {
  const line = exclusionOf(originalStartTime)
  return { id: series.id, recurrence: [...(series.recurrence ?? []).filter(other => other !== line), line] }
}

function exclusionOf(start: DateObject): string {
  return `EXDATE${start?.date ? ';VALUE=DATE' : ''}:${formatInstanceDate(start)}`
}

function editSeries({
  event,
  series,
  exceptions,
  changes,
  rule,
}: EventEdit & { series: CalendarEvent }): EventChange[] {
  // An event that no longer repeats stays on the day on which the person is looking at it.
  if (rule === null) return [{ id: series.id, start: event.start, end: event.end, ...changes, recurrence: null }]

  const { start, end, ...texts } = changes
  const lines = rule ? [rule, ...(series.recurrence ?? []).filter(line => !isRule(line))] : series.recurrence
  const textsOf = (exception: CalendarEvent) =>
    exception.id === event.id ? texts : pickBy(texts, (_text, field) => hasNoOwn(field, exception, series))
  // Days go by the time zone of the series, where it can be another day at this moment.
  const timed = start ?? series.start
  const timeZone = (timed?.dateTime && timed.timeZone) || null
  const dayOf = (date: DateObject) => dayNumberInZone(extractDate(date) ?? new Date(0), timeZone)
  const later = rule ? daysToBegin(rule, dayOf(series.start), dayOf(event.originalStartTime ?? event.start)) : 0
  if (!start || !end) {
    const daysLater = (date: DateObject) => date && onDay(date, dayOf(date) + later)
    const times = later > 0 && { start: daysLater(series.start), end: daysLater(series.end) }
    const ofExceptions = exceptions.map(exception => ({ id: exception.id, ...textsOf(exception) }))
    return [
      { id: series.id, ...texts, ...times, ...(rule && { recurrence: lines }) },
      ...ofExceptions.filter(change => Object.keys(change).length > 1),
    ]
  }

  const days = dayOf(start) - dayOf(event.start)
  const follow = (date: DateObject) => onDay(start, dayOf(date) + days)
  const endAfter = (first: TaskDateObject) => onDay(end, dayOf(first) + dayOf(end) - dayOf(start))
  const recurrence = lines?.flatMap(line => {
    if (!/^exdate/i.test(line)) return line
    const excluded = line.slice(line.lastIndexOf(':') + 1).split(',')
    return excluded.map(text => exclusionOf(follow({ dateTime: parseInstanceDate(text) })))
  })
  const timesOf = (exception: CalendarEvent) => {
    if (exception.id === event.id) return { start, end }
    const first = follow(exception.originalStartTime)
    return isMoved(exception, series) ? {} : { start: first, end: endAfter(first) }
  }
  const first = onDay(start, dayOf(series.start) + later + days)
  return [
    { id: series.id, ...texts, start: first, end: endAfter(first), recurrence: recurrence ?? null },
    ...exceptions.map(exception => ({
      id: exception.id,
      originalStartTime: follow(exception.originalStartTime),
      ...textsOf(exception),
      ...timesOf(exception),
    })),
  ]
}

/** Days by which the series begins later, to come to the edited day: "every 2 weeks" counts from its first week. */
function daysToBegin(rule: string, first: DayNumber, edited: DayNumber): number {
  const interval = Number(/FREQ=WEEKLY\b.*;INTERVAL=(\d+)/i.exec(rule)?.[1] ?? 1)
  // Day 0, the first of January 1970, was a Thursday.
  const weekOf = (day: DayNumber) => Math.floor((day + 3) / 7)
  return 7 * ((weekOf(edited) - weekOf(first)) % interval)
}

/** Whether this day of the series has no value of its own for a field. Then it follows when all days change. */
function hasNoOwn(field: string, exception: CalendarEvent, series: CalendarEvent): boolean {
  const [own, common] = [exception, series].map(event => event[field as keyof CalendarEvent] || null)
  return isEqual(own, common)
}

/** Whether this day of the series was moved to another hour, or given another length. */
function isMoved({ start, end, originalStartTime }: CalendarEvent, series: CalendarEvent): boolean {
  const difference = start?.date ? differenceInCalendarDays : differenceInMinutes
  const lengthOf = (from: DateObject, to: DateObject) => difference(extractDate(to) ?? 0, extractDate(from) ?? 0)
  const isAtItsTime = formatInstanceDate(start) === formatInstanceDate(originalStartTime)
  return !isAtItsTime || lengthOf(start, end) !== lengthOf(series.start, series.end)
}

function onDay(time: TaskDateObject, day: DayNumber): TaskDateObject {
  if (!time.dateTime) return { ...time, date: localMidnight(day) }
  const { dateTime, timeZone = null } = time
  const timeOfDay = clockInZone(dateTime, timeZone) - dayNumberInZone(dateTime, timeZone) * DAY
  return { ...time, dateTime: momentInZone(day * DAY + timeOfDay, timeZone) }
}
