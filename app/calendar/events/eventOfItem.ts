import { omit } from 'lodash-es'
import type { CalendarEvent, EventCalendarItem } from '@/shared/records'

/** Events are handed around as records, and as the items of a calendar. */
export type ShownEvent = CalendarEvent | EventCalendarItem

const itemFields = ['type', 'name', 'timed', 'startObject', 'endObject', 'startTime', 'endTime']

export function eventOfItem(shown: ShownEvent): CalendarEvent {
  if (!('startObject' in shown)) return shown
  return { ...(omit(shown, itemFields) as CalendarEvent), start: shown.startObject, end: shown.endObject }
}
