// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { getCalendarRange, getRecurringEventInstances } from '@/shared/dates'
import type { CalendarEvent } from '@/shared/records'
import { useEventStore, useVaultStore } from '@/store'
import { FakeDatabase } from '@/store/testing/FakeDatabase'
import { openTestWindow } from '@/store/testing/openTestWindow'

const at = (hour: number) => ({ date: null, dateTime: new Date(2026, 4, 4, hour) })
const series: CalendarEvent = { id: 'series', vaultId: 'v', summary: 'Rounds', start: at(9), end: at(10) }

function occurrences(event: CalendarEvent): CalendarEvent[] {
  return getRecurringEventInstances(event, getCalendarRange(new Date(2026, 4, 5), 'day'))
}

test('notes belong to one occurrence, also where the series moves to another hour', async () => {
  const database = new FakeDatabase()
  database.put('', 'vaults', { id: 'v', name: 'home', type: 'local' })
  const { utils } = openTestWindow(database).services
  await useVaultStore().initialize()

  const daily = { ...series, recurrence: ['RRULE:FREQ=DAILY'] }
  useEventStore().mutations.initialize([daily])
  const [today, tomorrow] = occurrences(daily)
  await utils.event.createMeetingNotes(today!)
  expect(utils.event.getMeetingNotes(tomorrow!)).toBeNull()
  const [moved] = occurrences({ ...daily, start: at(11), end: at(12) })
  expect(utils.event.getMeetingNotes(moved!)).not.toBeNull()
})

test('notes outlast that a Google account is removed and connected again', async () => {
  const database = new FakeDatabase()
  database.put('', 'vaults', { id: 'v', name: 'home', type: 'local' })
  const { utils } = openTestWindow(database).services
  await useVaultStore().initialize()
  const connected = (integrationId: string) => {
    const id = `google_calendar/${integrationId}/work/rounds`
    const event = { ...series, id, integrationId, recurrence: ['RRULE:FREQ=DAILY'] }
    useEventStore().mutations.initialize([event])
    return occurrences(event)[0]!
  }
  await utils.event.createMeetingNotes(connected('former'))
  expect(utils.event.getMeetingNotes(connected('present'))).not.toBeNull()
})

test.each([
  { name: 'begins to repeat', before: null, after: ['RRULE:FREQ=DAILY'] },
  { name: 'repeats no more', before: ['RRULE:FREQ=DAILY'], after: null },
])('an event keeps its notes when it $name', async ({ before, after }) => {
  const database = new FakeDatabase()
  database.put('', 'vaults', { id: 'v', name: 'home', type: 'local' })
  const { utils } = openTestWindow(database).services
  await useVaultStore().initialize()
  const events = useEventStore()
  const shownOn = (day: number) => events.eventList(getCalendarRange(new Date(2026, 4, day), 'day'))[0]!

  events.mutations.initialize([{ ...series, recurrence: before }])
  await utils.event.createMeetingNotes(shownOn(4))
  events.mutations.update({ id: series.id, recurrence: after })
  expect(utils.event.getMeetingNotes(shownOn(4))).not.toBeNull()
  if (after) expect(utils.event.getMeetingNotes(shownOn(5))).toBeNull()
})

test('one whole day is one day, also where the next one begins at 1:00', () => {
  const { utils } = openTestWindow(new FakeDatabase()).services
  const day = { start: { date: new Date(2027, 3, 29) }, end: { date: new Date(2027, 3, 30, 1) } }
  expect(utils.event.getEventFormattedTime(day, false)).toEqual({ text: 'All Day' })
})
