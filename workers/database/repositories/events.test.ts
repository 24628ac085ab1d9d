import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Vault } from '@/shared/records'
import { TestWindow } from '../testing/TestWindow'

let window: TestWindow
let vault: Vault

beforeEach(async () => {
  window = await TestWindow.open()
  vault = await window.createVault()
})
afterEach(() => window.kill())

const id = '11111111-2222-3333-4444-555555555555'
const start = { dateTime: '2026-03-04T10:00:00.000Z', date: null, timeZone: 'UTC' }
const standup = { id, summary: 'Standup', calendarId: 'velnor', start }
const google = { integrationType: 'google_calendar', integrationId: 'account', calendarId: 'work' }
const save = (event: { id: string; [field: string]: unknown }) => window.save(vault.id, 'events', event)
const remove = (event: { id: string }, meta = {}) =>
  window.ask('database delete', { table: 'events', payload: { vaultId: vault.id, entity: event, meta } })
const events = () => window.list(vault.id, 'events')
const files = () => [...window.disk.files.keys()].map(path => path.slice(vault.filepath!.length + 1)).sort()

test("an event of the vault's own calendar is a file that is called like it", async () => {
  await save(standup)
  await save({ ...standup, id: 'no uuid' })
  await save({ ...standup, id: crypto.randomUUID(), summary: '' })
  await vi.waitFor(() => expect(files()).toEqual(['.events/Standup 1.md', '.events/Standup.md', '.events/untitled.md']))
  expect((await events()).every(event => event.id.length === 36)).toBe(true)

  const created = window.sentTo('deviceService entity:create') as { metadata: object }[]
  expect(created[0]).toMatchObject({ kind: 'event', metadata: { start, calendarId: 'velnor' } })
  await save({ id, summary: 'Daily' })
  await vi.waitFor(() => expect(files()).toContain('.events/Daily.md'))
})

test('a change of one field keeps the rest, whatever the calendar', async () => {
  await save(standup)
  await save({ id: 'ics_calendar/1', integrationType: 'ics_calendar', integrationId: 'feed', summary: 'Match' })
  await save({ id, status: 'cancelled' })
  await save({ id: 'ics_calendar/1', linkedDocumentId: 'page' })
  expect(await events()).toMatchObject([
    { ...standup, status: 'cancelled' },
    { summary: 'Match', integrationId: 'feed', linkedDocumentId: 'page' },
  ])
  await vi.waitFor(() => expect(files()).toEqual(['.events/Standup.md']))
})

test('a change that comes after the deletion makes no event', async () => {
  await save(standup)
  await remove(standup)
  await save({ id, summary: 'Daily', start })
  expect(await events()).toEqual([])
})

test('an event that is deleted while it is being saved is gone', async () => {
  await Promise.all([save(standup), remove(standup)])
  expect(await events()).toEqual([])
})

describe('an event that changes to another calendar', () => {
  beforeEach(async () => {
    await save(standup)
    await vi.waitFor(() => expect(files()).toHaveLength(1))
  })

  test('is one of Google, without a file, and comes back under a new id', async () => {
    await save({ id, status: 'new', ...google })
    const googleId = `google_calendar/account/work/${id}`
    expect(await events()).toMatchObject([{ ...standup, ...google, id: googleId, status: 'confirmed' }])
    await vi.waitFor(() => expect(files()).toEqual([]))

    // The window may not know the new id yet.
    await save({ id, summary: 'Renamed' })
    expect(await events()).toMatchObject([{ id: googleId, summary: 'Renamed' }])

    await save({ id: googleId, calendarId: 'velnor' })
    expect(await events()).toMatchObject([
      { summary: 'Renamed', calendarId: 'velnor', integrationType: null, start },
      { id: googleId, status: 'cancelled' },
    ])
    await vi.waitFor(() => expect(files()).toEqual(['.events/Renamed.md']))
  })

  test('loses its file where calendars have none', async () => {
    await save({ id, calendarId: 'feed', integrationType: 'ics_calendar' })
    await vi.waitFor(() => expect(files()).toEqual([]))
    expect(await events()).toMatchObject([{ id, summary: 'Standup' }])
  })
})

test('events are deleted where they are stored', async () => {
  await save(standup)
  await save({ id: 'google_calendar/1', ...google })
  await remove({ id: 'google_calendar/1' })
  await remove({ id })
  expect(await events()).toEqual([])
})

test('the events of an integration are listed alone, and every list is one page', async () => {
  await save(standup)
  await save({ id: 'ics_calendar/1', integrationType: 'ics_calendar', integrationId: 'feed' })
  const list = (payload: object) =>
    window.ask('database list', { table: 'events', payload: { vaultId: vault.id, ...payload } })
  const query = { type: 'list integration events', data: { type: 'ics_calendar', id: 'feed' } }
  expect(await list({ query })).toMatchObject([{ id: 'ics_calendar/1' }])
  expect(await list({ cursor: null })).toHaveLength(2)
  expect(await list({ cursor: id })).toEqual([])
})

describe('after a restart', () => {
  const later = { ...start, dateTime: new Date(Date.now() + 3_600_000).toISOString() }
  const me = { email: 'me@example.org', self: true, responseStatus: 'declined' as const }
  const attendees = [{ email: 'you@example.org' }, me]
  const review = { id: 'google_calendar/1', ...google, summary: 'Review', start: later, attendees }

  test.each([
    {
      name: 'events of every calendar',
      saved: [
        { ...standup, start: { ...start, dateTime: '2020-03-04T10:00:00.000Z' } },
        { id: 'ics_calendar/1', integrationType: 'ics_calendar', integrationId: 'feed', summary: 'Match' },
        review,
      ],
      found: ['Standup', 'Review', 'Match'],
    },
    { name: 'events in a vault that has none of its own', saved: [review], found: ['Review'] },
  ])('$name can be found, and the host hears of those to come, with the answer to each', async ({ saved, found }) => {
    for (const event of saved) await save(event)
    await window.kill()
    window = await TestWindow.open(window.disk)
    await window.quiet()
    const filled = window.sentTo('searchService search initial index') as { index: string; entity: object[] }[]
    expect(filled.flatMap(({ index, entity }) => (index === 'event' ? entity : []))).toMatchObject(
      found.map(summary => ({ summary })),
    )
    expect(window.sentTo('deviceService notification:schedule')).toMatchObject([
      [{ summary: 'Review', attendees: [me] }],
    ])
  })
})

test('in a new folder of the vault an event gets a new file', async () => {
  await save(standup)
  await vi.waitFor(() => expect(files()).toHaveLength(1))
  await window.ask('database remove filepath from entities', { payload: { vaultId: vault.id } })
  await window.save('', 'vaults', { id: vault.id, filepath: '/vaults/new' })
  await window.quiet()
  await save({ id, location: 'Office' })
  await vi.waitFor(() => expect([...window.disk.files.keys()]).toContain('/vaults/new/.events/Standup.md'))
})

test('the host hears of every change, and guests are told once', async () => {
  await save({ ...standup, sendUpdates: true })
  const told = () => window.sentTo('deviceService notification:updateEvent') as { change: { type: number } }[]
  await vi.waitFor(() => expect(told().map(({ change }) => change.type)).toEqual([1, 2]), { timeout: 3000 })
  expect(await events()).toMatchObject([{ sendUpdates: false }])
  expect(window.sentTo('analytics ping')).toEqual(['events', 'events'])
})
