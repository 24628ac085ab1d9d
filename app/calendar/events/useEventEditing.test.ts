// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { installServices } from '@/services'
import { IntegrationType } from '@/shared/constants'
import { createTaskDateObject, formatInstanceDate } from '@/shared/dates'
import type { CalendarEvent } from '@/shared/records'
import { useEventStore, useMiscStore, useVaultStore } from '@/store'
import { openTestWindow } from '@/store/testing/openTestWindow'
import { useEventEditing } from './useEventEditing'

const at = (day: number, hour: number) => createTaskDateObject(null, new Date(2024, 0, day, hour))
const yoga: CalendarEvent = { id: 'yoga', vaultId: 'home', start: at(1, 9), end: at(1, 10), recurrence: null }
const changed = { ...yoga, id: 'changed', start: at(2, 18), velnorRecurringId: 'yoga', originalStartTime: at(2, 9) }

async function openForms(...stored: CalendarEvent[]) {
  const { database, services } = openTestWindow()
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'local' })
  await useVaultStore().initialize()
  const events = useEventStore()
  events.mutations.initialize(stored)
  const edit = (id: string) => {
    let editing!: ReturnType<typeof useEventEditing>
    const form = createApp({ setup: () => ((editing = useEventEditing(events.byId(id)!)), () => null) })
    installServices(form, services)
    form.mount(document.createElement('div'))
    return editing
  }
  return { events, edit, services }
}

test.each([
  { name: 'goes with its series', recurrence: ['RRULE:FREQ=DAILY'], isOccurrence: true, left: [] },
  { name: 'stays when the event repeats no more', recurrence: null, isOccurrence: false, left: ['changed'] },
])('an evening that was changed alone $name', async ({ recurrence, isOccurrence, left }) => {
  const { events, edit } = await openForms({ ...yoga, recurrence }, changed)
  expect(edit('changed').isOccurrence).toBe(isOccurrence)
  await edit('yoga').remove()
  expect(events.list.map(({ id }) => id)).toEqual(left)
})

test('when a day that was changed alone is not to repeat, it is all that stays of the series', async () => {
  const { events, edit } = await openForms({ ...yoga, recurrence: ['RRULE:FREQ=DAILY'] }, changed)
  const editing = edit('changed')
  editing.change({ rule: null })
  await editing.save()
  expect(events.list.map(({ id }) => id)).toEqual(['changed'])
})

test('of two days that were deleted, undo brings back the one that it names', async () => {
  const { events, edit, services } = await openForms({ ...yoga, recurrence: ['RRULE:FREQ=DAILY'] })
  for (const day of [2, 3]) await edit(`yoga_${formatInstanceDate(at(day, 9))}`).remove()
  await vi.waitFor(() => expect(services.notification.toasts).toHaveLength(2))

  const undo = services.notification.toasts[0]!.bind['callback'] as () => void
  undo()
  const january = { start: new Date(2024, 0, 1), end: new Date(2024, 0, 4) }
  expect(events.eventList(january).map(({ start }) => start?.dateTime?.getDate())).toEqual([1, 2])
})

test('without a connection nothing is sent to Google, and the form stays with what was typed', async () => {
  const ofGoogle = { integrationType: IntegrationType.GOOGLE_CALENDAR, integrationId: 'google', calendarId: 'own' }
  const { edit, services } = await openForms({ ...yoga, ...ofGoogle })
  const invoke = vi.spyOn(services.serviceRegistry, 'invoke')
  vi.spyOn(console, 'error').mockReturnValue()
  useMiscStore().setOnline(false)
  const editing = edit('yoga')
  editing.change({ summary: 'Pilates' })
  expect(await editing.save()).toBe(false)
  expect(editing.draft.value.summary).toBe('Pilates')
  expect(invoke).not.toHaveBeenCalled()
  expect(services.notification.toasts[0]?.bind).toMatchObject({
    displayText: 'The event could not be saved',
    description: 'Google Calendar needs a connection for this.',
  })
})
