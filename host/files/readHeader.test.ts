import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { deserializeMetadata } from './readHeader'

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2024, 2, 4, 12) }) // a Monday
})
afterEach(() => {
  vi.useRealTimers()
})

test.each([
  { name: 'tags are labels', header: { tags: 'work', labels: ['old'] }, read: { labels: ['work'] } },
  { name: 'labels of mappings', header: { labels: [{ label: 'a' }, 'b', {}] }, read: { labels: ['a', 'b'] } },
  { name: 'no tags', header: { tags: null, mine: 1 }, read: { tags: null, mine: 1 } },
  { name: 'a day in words', header: { start: 'next friday' }, read: { start: { date: '2024-03-08' }, end: null } },
  { name: 'a plain day', header: { start: '2024-03-05' }, read: { start: { date: '2024-03-05' }, end: null } },
  { name: 'words without a date', header: { start: 'someday' }, read: {} },
  { name: 'only an end', header: { end: '2024-03-05' }, read: { start: null, end: { date: '2024-03-05' } } },
  {
    name: 'a moment at midnight',
    header: { start: { date: null, dateTime: '2024-03-05T00:00:00.000Z', timeZone: null } },
    read: { start: { date: null, dateTime: '2024-03-05T00:00:00.000Z', timeZone: null }, end: null },
  },
])('reads $name', ({ header, read }) => {
  expect(deserializeMetadata(header)).toEqual(read)
})

test('reads an hour in words', () => {
  expect(deserializeMetadata({ start: 'tomorrow 9am' }).start).toEqual({
    dateTime: new Date(2024, 2, 5, 9).toISOString(),
  })
})
