import type { CalendarRange } from '@/shared/dates'
import type { EventCalendarItem, PageCalendarItem, TaskCalendarItem } from '@/shared/records'
import { useDocumentStore, useEventStore, useTasksStore, useVaultSettingsStore } from '@/store'

/** What stands in a calendar: events, tasks and pages. None of the three lists has what the person has hidden. */
export type CalendarEntryItem = EventCalendarItem | TaskCalendarItem | PageCalendarItem

export function eventsIn(range: CalendarRange): EventCalendarItem[] {
  const events = useEventStore()
  return [...events.ownCalendarEventList(range), ...events.calendarEventList(range)]
}

export function tasksIn(range: CalendarRange): TaskCalendarItem[] {
  return useVaultSettingsStore().tasksInCalendarConfig.visible ? useTasksStore().calendarTaskList(range) : []
}

export function pagesIn(range: CalendarRange): PageCalendarItem[] {
  return useVaultSettingsStore().pagesInCalendarConfig.visible ? useDocumentStore().byRange(range) : []
}
