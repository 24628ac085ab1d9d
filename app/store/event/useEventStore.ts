import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import { IntegrationType } from '@/shared/constants'
import { serializeTaskDateObject } from '@/shared/dates/dateObjects'
import { deserializeEvent } from '@/shared/dates/deserializeEvent'
import { isInRange, type CalendarRange } from '@/shared/dates/ranges'
import { findOccurrence, getRecurringEventInstances, isRecurringEvent } from '@/shared/dates/recurrence'
import { withoutPlace } from '@/shared/integrations'
import type { CalendarEvent, EventCalendarItem } from '@/shared/records'
import { useIntegrationDataStore } from '../integrationData/useIntegrationDataStore'
import { useIntegrationStore } from '../integration/useIntegrationStore'
import { calendarItemTimes } from '../records/calendarItemTimes'
import type { Change } from '../records/changes'
import { followTimeZone } from '../records/datedRecords'
import { lookup } from '../records/getters'
import { RecordIndex } from '../records/RecordIndex'
import { useVaultTable } from '../records/vaultTable'
import { useVaultSettingsStore } from '../vaultSettings/useVaultSettingsStore'

/** The calendar events of the active vault. */
export const useEventStore = defineStore('event', () => {
  const table = useVaultTable<CalendarEvent>('events', { read: deserializeEvent, write: serializeDates })
  const parentIndex = new RecordIndex(table.rows, event => (event.velnorRecurringId ? [event.velnorRecurringId] : []))
  const placelessIndex = new RecordIndex(table.rows, ({ id, integrationId }) =>
    integrationId ? [withoutPlace(id)] : [],
  )
  const mobileEventDetail = shallowRef<CalendarEvent | null>(null)

  // A page that mentions an occurrence adds a copy of it here, worked out from its series, with the status "new". When
  // the series changes, the copy is out of date and goes.
  table.rows.listen({
    update(series) {
      if (!series?.recurrence) return
      for (const { id, status } of byParentId(series.id)) if (status === 'new') table.rows.delete([id])
    },
    clear: () => {},
  })

  /** Null also for a cancelled one, of which Google leaves neither name nor time. */
  function byId(id: string): CalendarEvent | null {
    const known = storedById(id) ?? appleCalendarEvents().find(event => event.id === id)
    const event = known ?? findOccurrence(id, storedById, byParentId)
    return event?.status === 'cancelled' ? null : event
  }
  /** Finds an event also by the id that it had before its Google account was removed and connected again. */
  function storedById(id: string): CalendarEvent | null {
    return table.rows.get(id) ?? placelessIndex.first(withoutPlace(id))
  }
  /** The moved, changed and cancelled occurrences of a recurring event. */
  function byParentId(eventId: string): CalendarEvent[] {
    return parentIndex.rows(eventId)
  }

  function eventList(range: CalendarRange): CalendarEvent[] {
    return expand([...table.rows.list, ...appleCalendarEvents()], range)
  }

  function expand(events: CalendarEvent[], range: CalendarRange): CalendarEvent[] {
    const appleEvents = appleCalendarEvents()
    const single = events.filter(event => !isRecurringEvent(event) && isInRange(event, range))
    const occurrences = events.filter(isRecurringEvent).flatMap(event => {
      if (event.status === 'cancelled') return []
      // All changed occurrences count, not only those in the range: one that was moved to the next month must be
      // missing on its old day.
      const exceptions = [...byParentId(event.id), ...appleEvents.filter(other => other.velnorRecurringId === event.id)]
      return getRecurringEventInstances(event, range, exceptions)
    })
    return [...single, ...occurrences.filter(occurrence => isInRange(occurrence, range))]
  }

  function calendarEventList(range: CalendarRange): EventCalendarItem[] {
    const integrations = useIntegrationStore()
    const ownCalendars = [useVaultSettingsStore().defaultCalendar.id, 'defaultCalendar']
    return eventList(range)
      .filter(event => {
        if (!event.start || event.status === 'cancelled' || ownCalendars.includes(event.calendarId ?? '')) return false
        const calendar = integrations.getCalendarByEvent(event)
        return Boolean(calendar?.selected || calendar?.visible)
      })
      .map(toCalendarItem)
  }

  /** The same for the vault's own calendar. */
  function ownCalendarEventList(range: CalendarRange): EventCalendarItem[] {
    const { id, visible } = useVaultSettingsStore().defaultCalendar
    const own = table.rows.list.filter(event => visible && event.calendarId === id && event.status !== 'cancelled')
    return expand(own, range).map(toCalendarItem)
  }

  /** The person has switched its calendar off. */
  function isHidden(id: string): boolean {
    const event = table.rows.get(id)
    const { defaultCalendar } = useVaultSettingsStore()
    if (!event?.integrationId) return event?.calendarId === defaultCalendar.id && !defaultCalendar.visible
    const calendar = useIntegrationStore().getCalendarByEvent(event)
    return !calendar?.selected && !calendar?.visible
  }

  function clear(): void {
    table.clear()
    mobileEventDetail.value = null
  }

  /** Changes of the window's copy alone: nothing is saved. */
  const mutations = {
    initialize: (events: CalendarEvent[]) => table.rows.replaceAll(events.map(deserializeEvent)),
    update: (change: Change<CalendarEvent>) => void table.rows.merge(deserializeGiven(change)),
    delete: (id: string) => table.rows.delete([id]),
    setMobileEventDetail: (event: CalendarEvent | null) => void (mobileEventDetail.value = event),
  }

  return {
    mobileEventDetail: computed((): CalendarEvent | null => mobileEventDetail.value),
    byId: lookup(byId),
    byParentId: lookup(byParentId),
    list: computed((): readonly CalendarEvent[] => table.rows.list),
    eventList: lookup(eventList),
    calendarEventList: lookup(calendarEventList),
    ownCalendarEventList: lookup(ownCalendarEventList),
    isHidden: lookup(isHidden),
    refresh: table.refresh,
    /** Events of connected calendars are not stored again from here: they are fetched anew. */
    storeAgain: (): Promise<void> => table.storeAgain(event => !event.integrationId && event.status !== 'new'),
    followTimeZone: (former: string): void => followTimeZone(table.rows, former),
    clear,
    update: (change: Change<CalendarEvent>): Promise<void> => table.save(deserializeGiven(change)),
    delete: table.remove,
    indexedDBUpdate: table.indexedDBUpdate,
    indexedDBDelete: table.indexedDBDelete,
    mutations,
  }
})

function toCalendarItem(event: CalendarEvent): EventCalendarItem {
  return { ...event, ...calendarItemTimes(event), type: 'event', name: event.summary ?? '' }
}

function appleCalendarEvents(): CalendarEvent[] {
  return useIntegrationDataStore().byType(IntegrationType.APPLE_CALENDAR)
}

/** The dates of a change, where it has any: a field that was not given keeps its value. */
function deserializeGiven(change: Change<CalendarEvent>): Change<CalendarEvent> {
  const read = deserializeEvent(change as CalendarEvent)
  const given = Object.keys(change) as (keyof CalendarEvent)[]
  return Object.fromEntries(given.map(field => [field, read[field]])) as Change<CalendarEvent>
}

function serializeDates(change: Change<CalendarEvent>): Change<CalendarEvent> {
  const stored: Record<string, unknown> = { ...change }
  for (const field of ['start', 'end', 'originalStartTime'] as const) {
    if (field in change) stored[field] = serializeTaskDateObject(change[field])
  }
  return stored as Change<CalendarEvent>
}
