import { addDays, set, startOfDay, subDays, subMinutes } from 'date-fns'
import type { EventChange } from '@/entities/event/EventEntityService'
import {
  convertBetweenTimeZones,
  createTaskDateObject,
  extractDate,
  isAllDay,
  isKnownZone,
  localTimeZone,
} from '@/shared/dates'
import { guestChangesOf } from '@/shared/integrations'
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
  /** For an all-day event, a moment of its last day. */
  end: Date
  /** The time zone by which the event repeats, if that is not the device's. Null for the device's own. */
  timeZone: string | null
  rule: string | null
}

export function toDraft(event: CalendarEvent, series: CalendarEvent | null): EventDraft {
  const allDay = isAllDay(event.start)
  const first = extractDate(event.start) ?? new Date()
  const end = extractDate(event.end)
  const { timeZone } = (series ?? event).start ?? {}
  return {
    summary: event.summary ?? '',
    location: event.location ?? '',
    description: descriptionText(event.description ?? ''),
    attendees: event.attendees ?? [],
    calendar: { calendarId: event.calendarId, integrationId: event.integrationId ?? null },
    allDay,
    // The hours count when the person switches "All Day" off.
    start: allDay ? set(first, { hours: 9 }) : first,
    end: allDay ? set(end && end > first ? subDays(end, 1) : first, { hours: 10 }) : (end ?? first),
    timeZone: !allDay && isKnownZone(timeZone) ? timeZone : null,
    rule: (series ?? event).recurrence?.find(isRule) ?? null,
  }
}

/** A moment of the last day that the event touches. What ends at midnight does not touch the next one. */
export function momentOfLastDay({ start, end }: Pick<EventDraft, 'start' | 'end'>): Date {
  return end > start && +end === +startOfDay(end) ? subMinutes(end, 1) : end
}

/** The moment as the clock shows it that the event follows. The weekdays of its rule go by that. */
export function onOwnClock({ timeZone }: Pick<EventDraft, 'timeZone'>, moment: Date): Date {
  return timeZone ? convertBetweenTimeZones(moment, localTimeZone(), timeZone) : moment
}

export function isRule(line: string): boolean {
  return /^rrule:/i.test(line)
}

/**
 * Only what the person has changed. The rest may have been changed elsewhere meanwhile, or say more than the form can.
 */
export function changesOf(draft: EventDraft, before: EventDraft): Omit<EventChange, 'id'> {
  const { summary, location, description, allDay, start, end, timeZone } = draft
  const guests = guestChangesOf(before.attendees, draft.attendees)
  const isMoved = allDay !== before.allDay || +start !== +before.start || +end !== +before.end
  const times = allDay
    ? { start: createTaskDateObject(startOfDay(start)), end: createTaskDateObject(startOfDay(addDays(end, 1))) }
    : { start: createTaskDateObject(null, start, timeZone), end: createTaskDateObject(null, end, timeZone) }
  return {
    ...(summary !== before.summary && { summary: summary.trim() || 'Untitled' }),
    ...(location !== before.location && { location }),
    ...(description !== before.description && { description }),
    ...((guests.invited?.length || guests.removed?.length) && { guests }),
    ...(draft.calendar !== before.calendar && draft.calendar),
    ...(isMoved && times),
  }
}
