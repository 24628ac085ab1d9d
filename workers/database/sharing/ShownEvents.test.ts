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
