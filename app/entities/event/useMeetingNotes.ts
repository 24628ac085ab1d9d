import { useServices } from '@/services'
import type { CalendarEvent, Document } from '@/shared/records'

/** The page that belongs to an event. */
export interface MeetingNotes {
  getMeetingNotes(event: CalendarEvent): Document | null | undefined
  createMeetingNotes(event: CalendarEvent): Promise<void>
  openMeetingNotes(event: CalendarEvent): void
}

/** Absent as long as the calendar does not offer them. */
export function useMeetingNotes(): MeetingNotes | undefined {
  const { event } = useServices().utils as { event?: MeetingNotes }
  return event
}
