import type { CalendarRange } from '../dates/ranges'
import type { StoredDateObject, StoredEvent } from '../records'
import type { GuestChanges } from './guestChanges'

/** An event as Google has it: the fields of ours, under its own id. A cancelled one may have little more than that. */
export type GoogleEvent = Partial<Omit<StoredEvent, 'vaultId' | 'start' | 'end' | 'originalStartTime'>> & {
  start?: StoredDateObject | null
  end?: StoredDateObject | null
  originalStartTime?: StoredDateObject | null
  /** Of the state that Google has. */
  etag?: string
  created?: string
  updated?: string
}

export type IdentifiedGoogleEvent = GoogleEvent & { id: string }

/** A calendar of an account, as Google lists it. */
export interface GoogleCalendarEntry {
  id: string
  summary?: string | null
  backgroundColor?: string | null
  /** "owner", "writer" or less. */
  accessRole?: string | null
  primary?: boolean | null
  selected: boolean
  defaultReminders?: unknown
}

export interface InGoogleCalendar {
  vaultId: string
  integrationId: string
  calendarId: string
}

/** Either all of a stretch of time, or with a token what has changed since it was given. */
export interface GoogleEventsQuery extends InGoogleCalendar {
  range?: CalendarRange | null
  syncToken?: string | null
  pageToken?: string | null
}

export interface GoogleEventsPage {
  items?: GoogleEvent[]
  nextPageToken?: string
  /** On the last page. */
  nextSyncToken?: string
}

/** Whether Google has taken a change. Where no answer came it may have, and the next update tells. */
export type GoogleOutcome = boolean | 'unknown'

/** What can be done to an event at Google. Unless it is new, only the given fields change. */
export interface GoogleEventChanges {
  'google integration save event': InGoogleCalendar & {
    event: IdentifiedGoogleEvent
    guests?: GuestChanges
    isNew: boolean
  }
  'google integration move event': InGoogleCalendar & { eventId: string; destination: string }
  'google integration delete event': InGoogleCalendar & { eventId: string }
}

export function toLocalEventId({ integrationId, calendarId }: InGoogleCalendar, remoteId: string): string {
  return ['google_calendar', integrationId, calendarId, remoteId].join('/')
}

/** Also of an occurrence, whose id ends as Google's does. */
export function toRemoteEventId(id: string): string {
  return id.slice(id.lastIndexOf('/') + 1)
}
