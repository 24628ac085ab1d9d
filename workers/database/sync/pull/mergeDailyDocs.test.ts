import { expect, test } from 'vitest'
import { digestLines } from '@/shared/pageHtml/merge/joinDays'
import type { Arrival } from './Arrival'
import { mergeDailyDocs } from './mergeDailyDocs'

const page = (id: string, ...lines: string[]) => ({
  ...{ id, dailyDoc: '2026-03-02', createdAt: `2026-03-02T0${id}:00Z` },
  content: lines.map(line => `<p>${line}</p>`).join(''),
})
const arrival = (stored: ReturnType<typeof page>, known: Partial<Arrival>): Arrival => ({
  ...{ id: stored.id, read: stored, stored, record: stored, state: { table: 'documents', key: stored.id } },
  ...known,
})

test.each([
  {
    name: 'a backup was put back, and somebody had written on in both',
    joined: page('1', 'call Ada at noon'),
    other: page('2', 'call Ada today'),
    known: { state: { table: 'documents', key: '2', revision: null }, lostRows: [page('2', 'call Ada')] },
    lines: ['call Ada at noon today'],
  },
  {
    name: 'another device has merged them, and the deletion of one has yet to come',
    joined: page('1', 'Run', 'call Ada'),
    other: page('2', 'call aunt Ada'),
    known: { state: { table: 'documents', key: '2', revision: 7 }, cloudRow: page('2', 'call Ada') },
    lines: ['Run', 'call aunt Ada'],
  },
  {
    name: 'another device has joined one as the cloud had it, and somebody has written on since',
    joined: page('1', 'Run', 'call Ada'),
    other: page('2', 'call Ada today'),
    known: { state: { table: 'documents', key: '2', revision: 7, formerLines: digestLines('<p>call Ada</p>') } },
    lines: ['Run', 'call Ada today'],
  },
])('a line that two pages of a day share stands there once when $name', ({ joined, other, known, lines }) => {
  const arrivals = [arrival(joined, { read: null, stored: null }), arrival(other, known)]
  mergeDailyDocs(arrivals)
  expect(arrivals.map(({ record }) => record?.['content'])).toEqual([page('1', ...lines).content, undefined])
})
