import { deserializeTaskDateObject } from '@/shared/dates/dateObjects'
import type { CalendarEvent, StoredEvent } from '@/shared/records'

/** A stored event with date values in place of texts; what was read already stays as it is. */
export function deserializeEvent(event: StoredEvent | CalendarEvent): CalendarEvent {
  return {
    ...event,
    start: deserializeTaskDateObject(event.start),
    end: deserializeTaskDateObject(event.end),
    originalStartTime: deserializeTaskDateObject(event.originalStartTime),
  }
}
