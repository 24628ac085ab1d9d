import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { CalendarEvent, EventCalendarItem } from '@/shared/records'
import type { CalendarRange } from '@/shared/dates/ranges'
import type { Change } from '../records/changes'
import { lookup } from '../records/getters'

/** The calendar events of the active vault. */
export const useEventStore = defineStore('event', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The events are not there yet')
  }

  const byId = (id: string): CalendarEvent | null => pending(id)
  const byParentId = (eventId: string): CalendarEvent[] => pending(eventId)
  const eventList = (range: CalendarRange): CalendarEvent[] => pending(range)
  const calendarEventList = (range: CalendarRange): EventCalendarItem[] => pending(range)

  const refresh = (): Promise<void> => pending()
  const clear = (): void => pending()
  const update = (event: Change<CalendarEvent>): Promise<void> => pending(event)
  const indexedDBUpdate = (events: unknown): void => pending(events)
  const indexedDBDelete = (ids: string | string[]): void => pending(ids)

  /** Changes of the window's copy alone: nothing is saved. */
  const mutations = {
    initialize: (events: unknown[]): void => pending(events),
    update: (event: unknown): void => pending(event),
    delete: (event: { id: string }): void => pending(event),
    setMobileEventDetail: (event: CalendarEvent | null): void => pending(event),
  }

  return {
    mobileEventDetail: computed((): CalendarEvent | null => pending()),
    byId: lookup(byId),
    byParentId: lookup(byParentId),
    list: computed((): readonly CalendarEvent[] => pending()),
    eventList: lookup(eventList),
    calendarEventList: lookup(calendarEventList),
    refresh,
    clear,
    update,
    indexedDBUpdate,
    indexedDBDelete,
    mutations,
  }
})
