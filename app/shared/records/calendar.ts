import type { EXCEPTION_CANCELLED, IntegrationType } from '../constants'
import type { IntegrationAuthStatus, IntegrationStatus } from '../integrations/IntegrationStatus'
import type { StoredDateObject, TaskDateObject } from './dates'
import type { Document, RecordStatus } from './pages'

/** A task of a page, mirrored from its element in the page's content. */
export interface Task<Dates = TaskDateObject> {
  id: string
  /** HTML: a task's text may hold links and marks. */
  text: string
  completed: boolean
  /** What the checkbox shows while a tick waits to be written. */
  localCompleted?: boolean
  start?: Dates | null
  end?: Dates | null
  rrule?: string | null
  /** Of the parsed properties: tells whether anything changed. */
  hash?: string | number
  labels?: readonly string[]
  /** On one occurrence of a repeating task: the task's id, "__" and the day. */
  recurrentId?: string
  /** On a cancelled occurrence. */
  type?: typeof EXCEPTION_CANCELLED
  /** "new" on an occurrence that was computed from the rule. */
  status?: RecordStatus
  canModify?: boolean
  /** The id of the page that holds the task. */
  page?: string | null
  vaultId?: string
  order?: number
  createdAt?: Date | string
  updatedAt?: Date | string
}
export type StoredTask = Task<StoredDateObject>

export interface Attendee {
  email: string
  displayName?: string
  responseStatus?: 'needsAction' | 'declined' | 'tentative' | 'accepted'
  self?: boolean
  organizer?: boolean
  optional?: boolean
  resource?: boolean
  cutype?: string
  isCurrentUser?: boolean
}

export interface CalendarEvent<Dates = TaskDateObject> {
  id: string
  vaultId: string
  summary?: string
  description?: string
  start?: Dates | null
  end?: Dates | null
  /** Lines such as "RRULE:…" and "EXDATE:…". */
  recurrence?: string[] | null
  velnorRecurringId?: string | null
  recurringEventId?: string | null
  originalStartTime?: Dates | null
  /** Of a changed occurrence: those after it are changed alike. */
  changesFollowing?: boolean
  remoteId?: string | null
  /** "velnor" for the built-in calendar. */
  calendarId?: string
  integrationType?: IntegrationType | null
  integrationId?: string | null
  /** "new" on a computed occurrence. */
  status?: 'confirmed' | 'tentative' | 'cancelled' | 'new'
  attendees?: Attendee[]
  reminders?: { useDefault?: boolean; overrides?: { method: string; minutes: number }[] }
  conferenceData?: Record<string, unknown> | null
  hangoutLink?: string | null
  htmlLink?: string | null
  location?: string | null
  organizer?: { email?: string; displayName?: string; self?: boolean } | null
  creator?: Partial<Attendee> | null
  guestsCanModify?: boolean
  guestsCanInviteOthers?: boolean
  guestsCanSeeOtherGuests?: boolean
  transparency?: 'opaque' | 'transparent'
  visibility?: string
  sequence?: number
  colorId?: string | null
  linkedDocumentId?: string | null
  attachments?: unknown[]
  source?: unknown
  sendUpdates?: boolean
  filepath?: string | null
  encryptionKey?: string | null
  createdAt?: string
  updatedAt?: string
}
export type StoredEvent = CalendarEvent<StoredDateObject>

export interface CalendarItemTimes {
  name: string
  timed: boolean
  startObject: TaskDateObject | null
  endObject: TaskDateObject | null
  /** Milliseconds; an all-day item ends on its last day. */
  start: number
  end: number
  startTime: Date
  endTime: Date
}

type AsCalendarItem<Item, Type extends string> = Omit<Item, 'start' | 'end' | 'type'> &
  CalendarItemTimes & { type: Type }

export type TaskCalendarItem = AsCalendarItem<Task, 'task'>
export type EventCalendarItem = AsCalendarItem<CalendarEvent, 'event'>
export type PageCalendarItem = AsCalendarItem<Document, 'page'>
export type IntegrationCalendarItem = CalendarItemTimes & { type: 'integration'; id: string; [field: string]: unknown }

/** A task, event, page or integration item as calendars and lists of a day show it. */
export type CalendarItem = TaskCalendarItem | EventCalendarItem | PageCalendarItem | IntegrationCalendarItem

/** One connected account or calendar source of a vault. */
export interface Integration {
  id: string
  type: IntegrationType
  vaultId: string
  name?: string
  status?: IntegrationStatus
  /** Why the last run failed, in words for the person. */
  failure?: string | null
  authStatus?: IntegrationAuthStatus
  lastRunTimestamp?: number | null
  updateProgress?: unknown
  runInterval?: number
  /** Credentials and the settings of the type. */
  data?: Record<string, unknown>
  createdAt?: string
  updatedAt?: string
}

/** One item that an integration pulled, such as an issue. */
export interface IntegrationData {
  id: string
  vaultId: string
  integrationId?: string
  type?: string
  data?: unknown
  createdAt?: string
  updatedAt?: string
  [field: string]: unknown
}
