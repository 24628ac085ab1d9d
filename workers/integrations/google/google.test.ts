/*
 * Checks how sync tokens and fetched ranges are kept, and what whole runs of the runner leave in
 * the database. The first test calls lookupSyncToken on an entry made by hand. The others go
 * through connect, which saves an account, and queue Google's answers in the order in which the
 * runner asks. Tokens outlive a run, so the later steps of a test build on the earlier ones.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { GoogleEventsQuery } from '@/shared/integrations'
import type { Integration } from '@/shared/records'
import { TestWindow } from '../../database/testing/TestWindow'
import type { IntegrationContext } from '../IntegrationContext'
import { GoogleCalendarIntegration } from './GoogleCalendarIntegration'
import { lookupSyncToken, syncTokenCache } from './syncTokenCache'

/**
 * Day 0 of March is the last of February, so 1 means the start of 1 March, and fractions are
 * hours: 10.25 is 10 March, 6:00.
 */
const march = ([first = 0, last = 0]: number[]) => ({
  start: new Date(2024, 2, 0, first * 24),
  end: new Date(2024, 2, 0, last * 24),
})

// Cover is counted in days, rounded up. Asked for 5.5 to 10.25 with 1 to 10 stored, the overlap of
// 4.5 days and the length of 4.75 both give 5, so the token is given. From 10.75 to 20 the ranges
// are near enough to be joined, but 0 days of 10 overlap, so there is none.
test.each([
  { name: 'inside', stored: [[1, 30]], asked: [10, 20], token: 'token', then: [[1, 30]] },
  { name: 'a few hours beyond', stored: [[1, 10]], asked: [5.5, 10.25], token: 'token', then: [[1, 10.25]] },
  { name: 'beyond', stored: [[1, 20]], asked: [15, 25], token: null, then: [[1, 25]] },
  { name: 'under a day later', stored: [[1, 10]], asked: [10.75, 20], token: null, then: [[1, 20]] },
  {
    name: 'between two',
    stored: [
      [1, 5],
      [20, 25],
    ],
    asked: [4, 21],
    token: null,
    then: [[1, 25]],
  },
  {
    name: 'well before',
    stored: [[10, 20]],
    asked: [1, 5],
    token: null,
    then: [
      [1, 5],
      [10, 20],
    ],
  },
])('a range $name what was fetched', ({ stored, asked, token, then }) => {
  const entry = { syncToken: 'token', intervals: stored.map(march) }
  syncTokenCache.set('source', new Map([['calendar', entry]]))
  expect(lookupSyncToken('source', 'calendar', march(asked))).toBe(token)
  expect(entry.intervals).toEqual(then.map(march))
})

/** An account with these calendars, at a Google that gives the answers of a test. */
async function connect(calendars: object[]) {
  // The cache belongs to the module and the account has the same id in each test. A token left
  // behind would turn a first fetch into one for changes.
  syncTokenCache.clear()
  const window = await TestWindow.open()
  onTestFinished(() => window.kill())
  const { id: vaultId } = await window.createVault()
  const source: Integration = { id: 'account', vaultId, type: 'google_calendar', data: { calendars } }
  await window.save(vaultId, 'integrations', { ...source })

  const google = vi.fn<(query: GoogleEventsQuery) => unknown>()
  const listed = { status: 200, data: calendars }
  const invoke = (service: string, operation: string, payload: GoogleEventsQuery) => {
    if (service === 'database') return window.ask(operation, payload)
    return operation === 'google integration get calendars' ? listed : google(payload)
  }
  const runner = new GoogleCalendarIntegration({ emit: () => {}, invoke } as unknown as IntegrationContext)
  const events = () => window.list(vaultId, 'events')
  async function run(...answers: object[]): Promise<unknown[]> {
    // A status in the answer replaces the 200. A run needs one answer for each page and range it
    // asks for: without one the mock gives undefined, on which fetchPages throws, and a spare one
    // would go to the next run.
    for (const answer of answers) google.mockReturnValueOnce({ status: 200, ...answer })
    await runner.manualExecute(source)
    return (await events()).map(({ summary }) => summary)
  }
  return {
    google,
    listed,
    runner,
    source,
    run,
    events,
    stored: async () => (await window.list(vaultId, 'integrations'))[0],
  }
}
/**
 * Today lies inside the 60 days around it that a run asks for, so an event missing from a full
 * listing counts as deleted.
 */
const event = (id: string, day = new Date()) => ({ id, summary: id, start: { dateTime: day.toISOString() } })

test('events are fetched page by page, then only their changes, and anew when the token is too old', async () => {
  const { google, run, stored } = await connect([{ id: 'work', selected: true }, { id: 'hidden' }])

  const firstPage = { data: { items: [event('a')], nextPageToken: 'more' } }
  expect(await run(firstPage, { data: { items: [event('b')], nextSyncToken: 'one' } })).toEqual(['a', 'b'])
  expect(await run({ data: { items: [{ id: 'a', status: 'cancelled' }], nextSyncToken: 'two' } })).toEqual(['b'])
  expect(google.mock.lastCall?.[0]).toMatchObject({ calendarId: 'work', syncToken: 'one', range: null })
  // The 410 drops the entry, and the same run lists the whole range again. Only c is in it, so b
  // is removed.
  expect(await run({ status: 410 }, { data: { items: [event('c')], nextSyncToken: 'three' } })).toEqual(['c'])
  expect(await run({ status: 403 })).toEqual(['c'])
  expect(await stored()).toMatchObject({ status: 'error', authStatus: 'unauthorized' })
})

test('what an event no longer says at Google is not kept here', async () => {
  const { run, events } = await connect([{ id: 'work', selected: true }])
  // These are the opposite of the defaults in toStoredEvent, so the second run shows that they are
  // reset.
  const permissions = { guestsCanModify: true, guestsCanInviteOthers: false, guestsCanSeeOtherGuests: false }
  await run({ data: { items: [{ ...event('a'), location: 'Room 1', ...permissions }], nextSyncToken: 'one' } })
  await run({ data: { items: [event('a')], nextSyncToken: 'two' } })
  expect(await events()).toMatchObject([
    { location: null, guestsCanModify: false, guestsCanInviteOthers: true, guestsCanSeeOtherGuests: true },
  ])
})

test('a calendar that is gone is told of, and has the others asked no more often', async () => {
  const { run, runner, stored } = await connect([
    { id: 'team', summary: 'Team', selected: true },
    { id: 'work', selected: true },
  ])
  // Fetches take turns in the order of the calendars, so the 404 goes to team and the event to
  // work.
  expect(await run({ status: 404 }, { data: { items: [event('a')] } })).toEqual(['a'])
  expect(await stored()).toMatchObject({ status: 'error', failure: 'Google gives no access to Team.' })
  expect(runner.shouldRun((await stored()) as unknown as Integration)).toBe(false)
})

test('calendars are followed, and what the person has chosen of them stays', async () => {
  const { run, listed, stored } = await connect([
    { id: 'work', summary: 'Work', selected: true, velnorColorId: 'red' },
    { id: 'left', summary: 'Left', selected: false },
  ])
  listed.data = [
    { id: 'work', summary: 'Office', selected: false, backgroundColor: '#000', defaultReminders: [] },
    { id: 'new', summary: 'New', selected: true },
  ]
  // One answer each for work and new. The calendar left is neither chosen nor listed any more, so
  // it is dropped before the fetches.
  const answers = [event('a'), event('b')].map(item => ({ data: { items: [item], nextSyncToken: 'one' } }))
  expect((await run(...answers)).sort()).toEqual(['a', 'b'])
  expect((await stored())?.data).toEqual({
    calendars: [
      { id: 'work', summary: 'Office', selected: true, velnorColorId: 'red', defaultReminders: [] },
      { id: 'new', summary: 'New', selected: true },
    ],
  })
  // A backend that does not know the question.
  listed.status = 404
  await run({ data: {} }, { data: {} })
  expect((await stored())?.data).toMatchObject({ calendars: [{ id: 'work' }, { id: 'new' }] })
})

test('a distant month that could not be fetched comes with the next run', async () => {
  const { run, runner, source } = await connect([{ id: 'work', selected: true }])
  const nothing = { data: { items: [], nextSyncToken: 'one' } }
  await run(nothing)
  const start = new Date(2030, 4, 1)
  runner.wantsRange(source, { start, end: new Date(2030, 5, 1) })
  // The first answer is for the days around today, the second for 2030. The 502 puts the range
  // back among the wanted ones and drops the calendar's entry, which had already counted it as
  // fetched.
  await run(nothing, { status: 502 })
  expect(await run(nothing, { data: { items: [event('far', start)] } })).toEqual(['far'])
})
