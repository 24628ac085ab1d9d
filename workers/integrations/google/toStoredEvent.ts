/*
 * Turns an event from Google into the record stored for it: defaults at the bottom, Google's
 * fields over them, and local ids and serialized dates on top.
 */
import { IntegrationType } from '@/shared/constants'
import { serializeTaskDateObject } from '@/shared/dates/dateObjects'
import { toLocalEventId, type GoogleEvent, type InGoogleCalendar } from '@/shared/integrations'
import type { StoredEvent } from '@/shared/records'

/** Google leaves out fields that are empty or as usual. Without these values, the record would keep the former ones. */
const empty = {
  summary: '',
  description: '',
  location: null,
  recurrence: null,
  attendees: [],
  attachments: [],
  conferenceData: null,
  hangoutLink: null,
  guestsCanModify: false,
  guestsCanInviteOthers: true,
  guestsCanSeeOtherGuests: true,
} satisfies GoogleEvent

/**
 * An occurrence gets the id of its series from the same toLocalEventId as the series itself. By
 * that match the integration removes occurrences together with a deleted series.
 */
export function toStoredEvent(
  calendar: InGoogleCalendar,
  { id = '', created, updated, ...event }: GoogleEvent,
): StoredEvent {
  // Later entries win, so the order matters: the dates below must replace those that come with the
  // spread event.
  return {
    ...empty,
    ...event,
    id: toLocalEventId(calendar, id),
    remoteId: id,
    velnorRecurringId: event.recurringEventId ? toLocalEventId(calendar, event.recurringEventId) : null,
    start: serializeTaskDateObject(event.start),
    end: serializeTaskDateObject(event.end),
    originalStartTime: serializeTaskDateObject(event.originalStartTime),
    vaultId: calendar.vaultId,
    integrationType: IntegrationType.GOOGLE_CALENDAR,
    integrationId: calendar.integrationId,
    calendarId: calendar.calendarId,
    createdAt: created,
    updatedAt: updated,
  }
}
