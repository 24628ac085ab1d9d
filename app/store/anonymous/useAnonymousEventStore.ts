import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import { deserializeEvent } from '@/shared/dates/deserializeEvent'
import type { CalendarEvent, StoredEvent } from '@/shared/records'
import { lookup } from '../records/getters'

/** The events of a shared page that was opened without an account. */
export const useAnonymousEventStore = defineStore('anonymousEvent', () => {
  const events = shallowRef<readonly CalendarEvent[]>([])

  const byId = (id: string): CalendarEvent | null => events.value.find(event => event.id === id) ?? null

  function addEvents(added: readonly (CalendarEvent | StoredEvent)[]): void {
    events.value = added.map(deserializeEvent)
  }

  return { events, byId: lookup(byId), addEvents }
})
