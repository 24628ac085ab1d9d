import type { CalendarEvent, StoredEvent } from '../records'
import { deserializeTaskDateObject } from './dateObjects'

/**
 * A stored event with date values in place of texts; what was read already stays as it is. The dates come before the
 * stored fields so that all events get one shape, which lists of thousands need to be fast.
 */
export function deserializeEvent(stored: StoredEvent | CalendarEvent): CalendarEvent {
  const event = { start: null, end: null, originalStartTime: null, ...stored }
  event.start = deserializeTaskDateObject(stored.start)
  event.end = deserializeTaskDateObject(stored.end)
  event.originalStartTime = deserializeTaskDateObject(stored.originalStartTime)
  return event as CalendarEvent
}
