import { addDays, addHours, startOfDay, subDays } from 'date-fns'
import { createTaskDateObject, extractDate, isAllDay } from '@/shared/dates'
import type { Attendee, CalendarEvent } from '@/shared/records'
import { descriptionText } from './descriptionHtml'

/** An event as its form holds it. */
export interface EventDraft {
  summary: string
  location: string
  description: string
  attendees: Attendee[]
  calendar: Pick<CalendarEvent, 'calendarId' | 'integrationId' | 'integrationType'>
  allDay: boolean
  start: Date
  /** Of an all-day event a moment of its last day. */
  end: Date
  rule: string | null
}

export function toDraft(event: CalendarEvent, series: CalendarEvent | null): EventDraft {
  const allDay = isAllDay(event.start)
  const first = extractDate(event.start) ?? new Date()
  const end = extractDate(event.end)
  return {
    summary: event.summary ?? '',
    location: event.location ?? '',
    description: descriptionText(event.description ?? ''),
    attendees: event.attendees ?? [],
    calendar: { calendarId: event.calendarId, integrationId: event.integrationId ?? null },
    allDay,
    // The hours are there for when it stops being all-day.
    start: allDay ? addHours(first, 9) : first,
    end: allDay ? addHours(end && end > first ? subDays(end, 1) : first, 10) : (end ?? first),
    rule: (series ?? event).recurrence?.find(isRule) ?? null,
  }
}

export function isRule(line: string): boolean {
  return /^rrule:/i.test(line)
}

/** Only what the person changed: the rest may have been changed elsewhere meanwhile, or be richer than the form. */
export function changesOf(draft: EventDraft, before: EventDraft): Partial<CalendarEvent> {
  const { summary, location, description, attendees, allDay, start, end } = draft
  const isMoved = allDay !== before.allDay || +start !== +before.start || +end !== +before.end
  const times = allDay
    ? { start: createTaskDateObject(startOfDay(start)), end: createTaskDateObject(addDays(startOfDay(end), 1)) }
    : { start: createTaskDateObject(null, start), end: createTaskDateObject(null, end) }
  return {
    ...(summary !== before.summary && { summary: summary.trim() || 'Untitled' }),
    ...(location !== before.location && { location }),
    ...(description !== before.description && { description }),
    ...(attendees !== before.attendees && { attendees }),
    ...(draft.calendar !== before.calendar && draft.calendar),
    ...(isMoved && times),
  }
}
