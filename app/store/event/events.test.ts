// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { useEventStore, useIntegrationStore, useVaultStore } from '..'
import { openTestWindow } from '../testing/openTestWindow'

/**
 * Ten o'clock UTC falls on the same date in nearly all time zones, so the local `getDate()` below
 * gives the day written here.
 */
const at = (day: string) => ({ dateTime: `${day}T10:00:00.000Z` })
/**
 * Months count from 0, so this is Monday, March 11, to Sunday, March 17, in local time.
 */
const week = { start: new Date(2024, 2, 11), end: new Date(2024, 2, 17, 23, 59) }

test('a calendar shows the visible events of its range, with the changes of single days', async () => {
  const { database } = openTestWindow()
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'local' })
  database.put('home', 'integrations', {
    id: 'google',
    vaultId: 'home',
    type: 'google_calendar',
    data: { calendars: [{ id: 'work', selected: true }, { id: 'private' }] },
  })
  const event = (id: string, fields: object) => ({
    id,
    vaultId: 'home',
    summary: id,
    integrationId: 'google',
    calendarId: 'work',
    ...fields,
  })
  const daily = { start: at('2024-03-01'), end: at('2024-03-01'), recurrence: ['RRULE:FREQ=DAILY'] }
  // A changed day names its series and, in `originalStartTime`, the occurrence it replaces: "moved
  // within" takes the place of the 12th and lands on the 13th, beside the regular one.
  database.put(
    'home',
    'events',
    event('stand-up', daily),
    event('moved within', {
      velnorRecurringId: 'stand-up',
      originalStartTime: at('2024-03-12'),
      start: at('2024-03-13'),
    }),
    event('moved away', {
      velnorRecurringId: 'stand-up',
      originalStartTime: at('2024-03-14'),
      start: at('2024-04-30'),
    }),
    event('cancelled', { velnorRecurringId: 'stand-up', originalStartTime: at('2024-03-15'), status: 'cancelled' }),
    event('holiday', { start: { date: '2024-03-16' }, end: { date: '2024-03-17' } }),
    event('listed days', { start: at('2024-03-12'), recurrence: ['RDATE:20240314T100000Z'] }),
    event('dentist', { start: at('2024-03-16'), calendarId: 'private' }),
    event('own', { start: at('2024-03-16'), calendarId: 'velnor' }),
  )
  await useVaultStore().initialize()

  const shown = () =>
    useEventStore()
      .calendarEventList(week)
      .map(item => `${item.name} ${item.startTime.getDate()}`)
      .sort()
  // Of the seven days, the series loses the 12th and 14th, which were moved, and the 15th, which
  // was cancelled. "dentist" and "own" are absent: `private` is not selected, and the account
  // lists no `velnor`.
  expect(shown()).toEqual([
    'holiday 16',
    'listed days 12',
    'listed days 14',
    'moved within 13',
    ...[11, 13, 16, 17].map(day => `stand-up ${day}`),
  ])
  // The end date of an all-day event is exclusive: stored as the 17th, it has to be shown as
  // ending on the 16th.
  expect(
    useEventStore()
      .calendarEventList(week)
      .find(item => item.name === 'holiday')
      ?.endTime.getDate(),
  ).toBe(16)

  await useIntegrationStore().updateCalendar({ integrationId: 'google', calendar: { id: 'private', selected: true } })
  expect(shown()).toContain('dentist 16')
})

test('a mention finds its event again after the account was removed and connected anew', () => {
  openTestWindow()
  const events = useEventStore()
  const google = { vaultId: 'home', integrationType: 'google_calendar', integrationId: 'new' } as const
  const daily = { ...google, id: 'google_calendar/new/work/call', recurrence: ['RRULE:FREQ=DAILY'] }
  events.mutations.initialize([
    { ...google, id: 'google_calendar/new/work/review' },
    { ...daily, start: { dateTime: new Date('2024-01-01T10:00Z') } },
  ])
  // Only the integration's part of the id may differ. With another calendar, as in the next line,
  // nothing is found.
  expect(events.byId('google_calendar/former/work/review')?.id).toBe('google_calendar/new/work/review')
  expect(events.byId('google_calendar/former/home/review')).toBeNull()
  // The suffix is the occurrence's start in UTC. January 12 at 10:00 fits the daily series from
  // January 1, so it is derived from the series under its new id.
  const occurrence = events.byId('google_calendar/former/work/call_20240112T100000Z')
  expect(occurrence?.velnorRecurringId).toBe('google_calendar/new/work/call')
})

test('an occurrence that a page has made known moves and goes with its series', async () => {
  const { database } = openTestWindow()
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'local' })
  const daily = { id: 'call', vaultId: 'home', start: at('2024-01-01'), recurrence: ['RRULE:FREQ=DAILY'] }
  database.put('home', 'events', daily)
  await useVaultStore().initialize()
  const events = useEventStore()
  const id = 'call_20240112T100000Z'
  const hours = () =>
    events
      .eventList({ start: new Date('2024-01-12T00:00Z'), end: new Date('2024-01-12T23:00Z') })
      .map(({ start }) => start?.dateTime?.toISOString())

  // The database holds only the series, so `byId` has to derive this occurrence; the update then
  // hands it to the store as an event of its own.
  events.mutations.update({ ...events.byId(id)!, linkedDocumentId: 'page' })
  events.indexedDBUpdate([{ ...daily, start: { dateTime: '2024-01-01T08:00:00.000Z' } } as never])
  // Exactly one entry: the occurrence handed over at 10:00 must not stay beside the moved one. Its
  // id still says 10:00 but has to lead to 08:00.
  expect(hours()).toEqual(['2024-01-12T08:00:00.000Z'])
  expect(events.byId(id)?.start?.dateTime?.toISOString()).toBe('2024-01-12T08:00:00.000Z')

  // Handed over again after the move, so that the deletion of the series has such an occurrence to
  // take along.
  events.mutations.update({ ...events.byId(id)!, linkedDocumentId: 'page' })
  events.indexedDBDelete(['call'])
  expect([hours(), events.byId(id)]).toEqual([[], null])
})
