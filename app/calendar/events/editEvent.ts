import { isOfGoogle } from '@/entities/event/googleChanges'
import { clockInZone, extractDate, formatInstanceDate, momentInZone, parseInstanceDate } from '@/shared/dates'
import { DAY, dayNumberInZone, localMidnight, type DayNumber } from '@/shared/dates/recurrence/dayNumbers'
import type { CalendarEvent, TaskDateObject } from '@/shared/records'
import { isRule } from './EventDraft'

export type EventChange = Partial<CalendarEvent> & { id: string }
export type Scope = 'one' | 'all'
type DateObject = TaskDateObject | null | undefined

export interface EventEdit {
  event: CalendarEvent
  /** Of an occurrence, with the other ones that were changed. */
  series: CalendarEvent | null
  exceptions: CalendarEvent[]
  scope: Scope
  changes: Partial<CalendarEvent>
  /** Undefined while it stays. */
  rule?: string | null
}

/** The records to save for an edit of an event, in an order in which none is lost. */
export function editEvent(edit: EventEdit): EventChange[] {
  const { event, series, scope, changes } = edit
  if (!series) return editSeries({ ...edit, series: event })
  if (scope === 'all') return editSeries({ ...edit, series })
  // Google makes the exception itself.
  if (event.status !== 'new' || isOfGoogle(event)) return [{ id: event.id, ...changes }]

  const own = { id: crypto.randomUUID(), status: 'confirmed', filepath: null, linkedDocumentId: null } as const
  return [{ ...event, ...own, ...changes }, withoutOccurrence(series, event)]
}

/** The file of a series has to tell by itself which days it does not have. */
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
  // What stops repeating stays where the person is looking at it.
  if (rule === null) return [{ id: series.id, start: event.start, end: event.end, ...changes, recurrence: null }]

  const { start, end, ...texts } = changes
  const lines = rule ? [rule, ...(series.recurrence ?? []).filter(line => !isRule(line))] : series.recurrence
  const changed = exceptions.filter(({ id }) => id === event.id).map(({ id }) => ({ id, ...changes }))
  if (!start || !end) return [{ id: series.id, ...texts, ...(rule && { recurrence: lines }) }, ...changed]

  // The series may have been made where it was another day just then.
  const timeZone = (start.dateTime && start.timeZone) || null
  const dayOf = (date: DateObject) => dayNumberInZone(extractDate(date) ?? new Date(0), timeZone)
  const days = dayOf(start) - dayOf(event.start)
  const follow = (date: DateObject) => onDay(start, dayOf(date) + days)
  const first = follow(series.start)
  const last = onDay(end, dayOf(first) + dayOf(end) - dayOf(start))
  const recurrence = lines?.flatMap(line => {
    if (!/^exdate/i.test(line)) return line
    const excluded = line.slice(line.lastIndexOf(':') + 1).split(',')
    return excluded.map(text => exclusionOf(follow({ dateTime: parseInstanceDate(text) })))
  })
  return [
    { id: series.id, ...texts, start: first, end: last, recurrence: recurrence ?? null },
    ...exceptions.map(({ id, originalStartTime }) => ({ id, originalStartTime: follow(originalStartTime) })),
    ...changed,
  ]
}

function onDay(time: TaskDateObject, day: DayNumber): TaskDateObject {
  if (!time.dateTime) return { ...time, date: localMidnight(day) }
  const { dateTime, timeZone = null } = time
  const timeOfDay = clockInZone(dateTime, timeZone) - dayNumberInZone(dateTime, timeZone) * DAY
  return { ...time, dateTime: momentInZone(day * DAY + timeOfDay, timeZone) }
}
