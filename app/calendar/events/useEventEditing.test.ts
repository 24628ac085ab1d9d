// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { createApp } from 'vue'
import { installServices } from '@/services'
import { createTaskDateObject } from '@/shared/dates'
import type { CalendarEvent } from '@/shared/records'
import { useEventStore, useVaultStore } from '@/store'
import { openTestWindow } from '@/store/testing/openTestWindow'
import { useEventEditing } from './useEventEditing'

const at = (day: number, hour: number) => createTaskDateObject(null, new Date(2024, 0, day, hour))
const yoga: CalendarEvent = { id: 'yoga', vaultId: 'home', start: at(1, 9), end: at(1, 10), recurrence: null }
const changed = { ...yoga, id: 'changed', start: at(2, 18), velnorRecurringId: 'yoga', originalStartTime: at(2, 9) }

test.each([
  { name: 'goes with its series', recurrence: ['RRULE:FREQ=DAILY'], isOccurrence: true, left: [] },
  { name: 'stays when the event repeats no more', recurrence: null, isOccurrence: false, left: ['changed'] },
])('an evening that was changed alone $name', async ({ recurrence, isOccurrence, left }) => {
  const { database, services } = openTestWindow()
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'local' })
  await useVaultStore().initialize()
  const events = useEventStore()
  events.mutations.initialize([{ ...yoga, recurrence }, changed])
  const edit = (event: CalendarEvent) => {
    let editing!: ReturnType<typeof useEventEditing>
    const form = createApp({ setup: () => ((editing = useEventEditing(event)), () => null) })
    installServices(form, services)
    form.mount(document.createElement('div'))
    return editing
  }

  expect(edit(events.byId('changed')!).isOccurrence).toBe(isOccurrence)
  await edit(events.byId('yoga')!).remove()
  expect(events.list.map(({ id }) => id)).toEqual(left)
})
