import type { Attendee } from '../records'

/** Of the system's access statuses, the only one with which events can be read. */
export const APPLE_FULL_ACCESS = 3

/** A calendar of the operating system, as the host answers it. */
export interface AppleCalendar {
  id: string
  name: string
  color: string | null
}

/** One event or occurrence: the system expands series itself. */
export interface AppleEvent {
  id: string
  calendarId: string
  title: string | null
  notes: string | null
  location: string | null
  url: string | null
  isAllDay: boolean
  /** Milliseconds; an all-day event ends within its last day. */
  start: number
  end: number
  /** Of an occurrence: when its series has it. */
  occurrence: number | null
  isCancelled: boolean
  attendees: Attendee[]
}

/** Days from today. */
export interface AppleEventWindow {
  from?: number
  to?: number
}
