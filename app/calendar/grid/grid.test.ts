import { expect, test } from 'vitest'
import { TimeFormat } from '@/shared/constants'
import { calendarItemTimes } from '@/store/records/calendarItemTimes'
import { entriesByDay } from '../panel/entriesByDay'
import { cellTime } from './cellTime'
import { placeBlocks } from './placeBlocks'

const at = (hours: number) => new Date(2024, 0, 8, 0, hours * 60)
const item = (from: number, to: number, name = '') => ({
  name,
  ...calendarItemTimes({ start: { dateTime: at(from) }, end: { dateTime: at(to) } }),
})

test.each([
  { from: 9, to: 10.5, format: TimeFormat.HOUR_12, text: '9-10:30 AM' },
  { from: 11.5, to: 13, format: TimeFormat.HOUR_12, text: '11:30 AM-1 PM' },
  { from: 9.25, to: 9.75, format: TimeFormat.HOUR_12, text: '9:15 AM' },
  { from: 14, to: 15.5, format: TimeFormat.HOUR_24, text: '14:00-15:30' },
])('a cell says $text', ({ from, to, format, text }) => {
  expect(cellTime(item(from, to), format).text).toBe(text)
})

test('blocks share the width only with those that they meet', () => {
  const blocks = placeBlocks([item(9, 12), item(9, 10), item(10, 11), item(12, 13)], at(0))
  expect(blocks.map(({ column, columns }) => `${column}/${columns}`)).toEqual(['0/2', '1/2', '1/2', '0/1'])
})

test('an entry is listed under every day that it has a part of, whole days first', () => {
  const trip = { name: 'trip', ...calendarItemTimes({ start: { date: at(-24) }, end: { date: at(48) } }) }
  const byDay = entriesByDay([item(23, 25, 'night'), item(22, 24, 'evening'), trip], { start: at(0), end: at(96) })
  expect([...byDay].map(([day, entries]) => [day, ...entries.map(({ name }) => name)].join(' '))).toEqual([
    '2024-01-08 trip evening night',
    '2024-01-09 trip night',
  ])
})
