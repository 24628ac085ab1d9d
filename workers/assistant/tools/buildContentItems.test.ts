import { expect, test } from 'vitest'
import { filterByProperties } from '@/shared/assistant/filterByProperties'
import type { VaultItem } from '@/shared/assistant/VaultItem'
import { buildContentItems } from './buildContentItems'

const at = (hour: number) => new Date(2026, 2, 4, hour)
const timed = (hour: number) => ({ dateTime: at(hour).toISOString() })

test('what the model reads of tasks and events says when they are', () => {
  const [start, end] = [`dateTime:${at(9).getTime()}`, `dateTime:${at(10).getTime()}`]
  const page: VaultItem = {
    id: 'p',
    dbTableName: 'documents',
    title: 'Plan',
    content: `<ul><li><div data-type="taskItemContent" id="t" completed="false" start="${start}" end="${end}">call</div></li></ul>`,
    mdContent: `- [ ] call  start:${start} end:${end}\n- [ ] water  start:${start} rrule:t:RRULE:FREQ=WEEKLY;BYDAY=MO\n`,
  }
  const event: VaultItem = { id: 'e', dbTableName: 'events', summary: 'Lunch', start: timed(12), end: timed(13) }
  const weekly = {
    ...{ ...event, id: 'w', summary: 'Review', recurrence: ['RRULE:FREQ=WEEKLY'] },
    ...{
      start: { dateTime: new Date(2026, 1, 25, 12).toISOString() },
      end: { dateTime: new Date(2026, 1, 25, 13).toISOString() },
    },
  }
  const other = { ...event, id: 'o', start: { date: '2026-03-05' }, end: { date: '2026-03-06' } }
  const onDay = [{ key: 'start_date', value: '2026-03-04', operation: 'eq' }]

  const items = buildContentItems(filterByProperties([page, event, weekly, other], onDay, {}), '')
  expect(items).toMatchObject([
    {
      matchingTasks: [{ text: 'call', date: '2026-03-04 09:00 - 10:00' }],
      text: '- [ ] call (2026-03-04 09:00 - 10:00)\n- [ ] water (2026-03-04 09:00, every week on Mon)\n',
    },
    { title: 'Lunch', type: 'event', date: '2026-03-04 12:00 - 13:00' },
    { title: 'Review', type: 'event', date: '2026-03-04 12:00 - 13:00, every week' },
  ])
  expect(filterByProperties([page, event], { type: { value: 'event' } }, {})).toEqual([event])
})

test.each<{ name: string; callAbout: (person: string, subject: string) => string }>([
  {
    name: 'headings',
    callAbout: (person, subject) => `## ${person}\n\nCalled at noon.\n\nIt was about the ${subject}`,
  },
  {
    name: 'empty lines',
    callAbout: (person, subject) =>
      `**${person}**\nCalled at noon, and spoke of the weather.\nIt was about the ${subject}`,
  },
])('of a long page with $name the model gets the part in which the words stand together', ({ callAbout }) => {
  const people = ['Irving', 'Müller', 'Ann', 'Zoë', 'Bob', 'Carla', 'Deniz', 'Emil', 'Fatima', 'Greta']
  const subjects = ['invoice', 'delivery', 'contract', 'visit', 'refund', 'van', 'discount', 'garden', 'door', 'lamp']
  const calls = Array.from({ length: 300 }, (_, call) =>
    callAbout(people[call % 10]!, `${subjects[(call + 1 + (call % 9)) % 10]!}.`),
  )
  for (const [at, person] of people.entries()) {
    calls[30 + at * 27] = callAbout(person, `${subjects[at]}, due on day ${at}.`)
  }
  const page: VaultItem = { id: 'p', dbTableName: 'documents', title: 'Calls', mdContent: calls.join('\n\n') }

  const questions = people.map((person, at) => `${subjects[at]} ${person.replace('ü', 'u').toLowerCase()}`)
  const texts = questions.map(words => buildContentItems([page], words)[0]!.text)
  expect(texts).toEqual(people.map((_, at) => expect.stringContaining(`due on day ${at}.`) as string))
})

test('of many records the model gets a list, and the first texts for which there is room', () => {
  const page: VaultItem = { id: 'p', dbTableName: 'documents', title: 'Page', mdContent: 'word '.repeat(9000) }
  const build = (count: number) => buildContentItems(Array<VaultItem>(count).fill(page), '')
  expect(JSON.stringify(build(6000)).length).toBeLessThan(40_000)
  expect(build(6000).length).toBeGreaterThan(50)
  expect(build(30).map(({ text }) => Boolean(text))).toEqual(Array.from({ length: 30 }, (_, place) => place < 3))
})
