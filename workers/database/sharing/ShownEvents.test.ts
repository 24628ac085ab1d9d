import { expect, test, vi } from 'vitest'
import { TestWindow } from '../testing/TestWindow'

const at = (moment: string) => ({ date: null, dateTime: `${moment}:00.000Z`, timeZone: 'UTC' })
const hour = (day: string, from: number) => ({ start: at(`${day}T${from}:00`), end: at(`${day}T${from + 1}:00`) })

test('a published page knows its events, also single days of a series, and follows their changes', async () => {
  let window = await TestWindow.open()
  const { id: vaultId } = await window.createVault()
  const [lunch, standup, moved, late] = Array.from({ length: 4 }, () => crypto.randomUUID()) as [string, ...string[]]
  const save = (id = '', fields: object) => window.save(vaultId, 'events', { id, calendarId: 'velnor', ...fields })
  const onDay = (day: string) => ({ velnorRecurringId: standup, originalStartTime: at(`${day}T10:00`) })
  await save(lunch, { summary: 'Lunch', ...hour('2026-03-02', 12) })
  await save(standup, { summary: 'Standup', ...hour('2026-03-02', 10), recurrence: ['RRULE:FREQ=DAILY'] })
  await save(moved, { summary: 'Review', ...onDay('2026-03-05'), ...hour('2026-03-06', 15) })
  // Until the vault was read as a whole, which a start does once.
  await window.quiet()

  const ids = [lunch, `${standup}_20260304T100000Z`, `${standup}_20260305T100000Z`, 'gone', 'gone_20260304']
  const content = `<p>${ids.map(id => `<inline-event id="${id}"></inline-event>`).join('')}</p>`
  const write = (fields: object) => window.save(vaultId, 'documents', { id: 'notes', ...fields })
  const shows = (...events: object[]) => {
    const shownEvents = events.map((event, index) => ({ id: ids[index], ...event }))
    return vi.waitFor(
      async () => expect((await window.list(vaultId, 'documents'))[0]).toMatchObject({ shownEvents }),
      10_000,
    )
  }
  const first = { summary: 'Lunch', ...hour('2026-03-02', 12) }
  const last = { summary: 'Review', ...hour('2026-03-06', 15) }
  await write({ title: 'Notes', content })
  await write({ sharingUuid: 'public' })
  await shows(first, { summary: 'Standup', ...hour('2026-03-04', 10) }, last)
  await save(standup, { summary: 'Daily', ...hour('2026-03-02', 11) })
  await shows(first, { summary: 'Daily', ...hour('2026-03-04', 11) }, last)
  await save(late, { summary: 'Late', ...onDay('2026-03-04'), ...hour('2026-03-04', 17) })
  const third = { summary: 'Late', ...hour('2026-03-04', 17) }
  await shows(first, third, last)

  // With thousands of events, writing would become slow, and so would the import of a calendar.
  const reading = vi.spyOn(window.controller.Events, 'list')
  for (const words of ['W', 'We', 'We agreed']) await write({ content: `${content}<p>${words}</p>` })
  await save(crypto.randomUUID(), { summary: 'Dentist', ...hour('2026-03-02', 8) })
  await new Promise(resolve => setTimeout(resolve, 2000))
  expect(reading).not.toHaveBeenCalledWith(vaultId, undefined, expect.any(Function))

  // Earlier versions did not find the days of a series.
  await window.controller.Documents.modify(vaultId, { shownEvents: [] }, { id: 'notes' })
  await window.kill()
  window = await TestWindow.open(window.disk)
  await window.quiet()
  await shows(first, third, last)
  await window.kill()
})

const feed = { integrationType: 'ics_calendar', integrationId: 'feed' }

/** A published page, and what it says of the events that it mentions. Events are saved as integrations do it. */
function publish(vaultId: string, of: () => TestWindow) {
  const namesOf = (page: object) => (page as { shownEvents: { summary: string }[] }).shownEvents.map(e => e.summary)
  return {
    bring: (id: string, fields: object) =>
      of().save(vaultId, 'events', { id, ...feed, ...fields }, { clientId: crypto.randomUUID() }),
    mention: (...ids: string[]) => {
      const content = ids.map(id => `<inline-event id="${id}"></inline-event>`).join('')
      return of().save(vaultId, 'documents', { id: 'notes', title: 'Notes', content, sharingUuid: 'public' })
    },
    says: (...names: string[]) =>
      vi.waitFor(async () => expect((await of().list(vaultId, 'documents')).map(namesOf)).toEqual([names]), 10_000),
  }
}

test('a published page follows a subscribed calendar where that is read, and no device with an older copy of it', async () => {
  let window = await TestWindow.open()
  const { id: vaultId } = await window.createVault()
  const { bring, mention, says } = publish(vaultId, () => window)
  await bring('swim', { summary: 'Swim', ...hour('2026-03-02', 12) })
  await bring('run', { summary: 'Run', ...hour('2026-03-02', 14) })
  await mention('swim')
  await says('Swim')
  await bring('swim', { summary: 'Swim late' })
  await says('Swim late')
  await mention('swim', 'run')
  await says('Swim late', 'Run')

  // Another device has read the calendar since.
  const [page] = await window.controller.Documents.list(vaultId)
  const [swim, run] = page!.shownEvents!
  const shownEvents = [{ ...swim!, summary: 'Swim at dawn' }, run!]
  await window.controller.Documents.modify(vaultId, { shownEvents }, { id: 'notes' }, { clientId: 1 })
  await bring('run', { summary: 'Run far' })
  await says('Swim at dawn', 'Run far')
  await window.kill()
  window = await TestWindow.open(window.disk)
  // A start reads calendars before all pages.
  await bring('run', { summary: 'Run home' })
  await window.quiet()
  await says('Swim at dawn', 'Run home')
  await window.kill()
})

test('strangers read of a cancelled event that it was deleted, and not of one that a calendar has forgotten', async () => {
  const window = await TestWindow.open()
  const { id: vaultId } = await window.createVault()
  const { bring, mention, says } = publish(vaultId, () => window)
  await window.save(vaultId, 'integrations', { id: 'school', type: 'ics_calendar' })
  const recurrence = ['RRULE:FREQ=DAILY']
  await bring('choir', { summary: 'Choir', ...hour('2020-01-06', 10), recurrence })
  await bring('gala', { summary: 'Gala', ...hour('2100-03-05', 10) })
  await bring('fair', { summary: 'Fair', ...hour('2100-03-05', 12), integrationId: 'school' })
  const [over, day, other] = ['20200107', '21000302', '21000303'].map(date => `choir_${date}T100000Z`) as [
    string,
    ...string[],
  ]
  await mention(over, day!, other!, 'gala', 'fair')
  await says('Choir', 'Choir', 'Choir', 'Gala', 'Fair')

  // Google leaves neither name nor time in the record that says it.
  const cancel = (id: string, start: string) =>
    bring(id, { status: 'cancelled', summary: '', velnorRecurringId: 'choir', originalStartTime: at(start) })
  await cancel(over, '2020-01-07T10:00')
  await cancel(day!, '2100-03-02T10:00')
  await says('Choir', 'Event deleted', 'Choir', 'Gala', 'Fair')
  await window.ask('database delete bulk', { table: 'events', vaultId, payload: { vaultId, entity: [{ id: 'gala' }] } })
  await window.ask('database delete', {
    table: 'integrations',
    vaultId,
    payload: { vaultId, entity: { id: 'school' } },
  })
  await bring('choir', { recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=MO'] })
  await says('Choir', 'Event deleted', 'Event deleted', 'Event deleted', 'Fair')
  expect(await window.list(vaultId, 'events')).toHaveLength(3)
  await window.kill()
})
