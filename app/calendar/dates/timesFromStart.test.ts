/*
 * Moves the start of a task and checks the end that follows from its old length.
 */
import { expect, test } from 'vitest'
import { timesFromStart } from './timesFromStart'

const at = (day: number, hours: number, minutes = 0) => new Date(2024, 0, day, hours, minutes)
const timed = (dateTime: Date) => ({ date: null, dateTime, timeZone: null })

// The old length is 90 minutes. From 14:00 that gives 15:30, but from 23:00 it would pass
// midnight, so the end stops at the last millisecond of the day.
test.each([
  { name: 'keeps its length', end: at(8, 11, 30), start: at(9, 14), newEnd: at(9, 15, 30) },
  { name: 'ends with the day', end: at(8, 11, 30), start: at(9, 23), newEnd: new Date(2024, 0, 9, 23, 59, 59, 999) },
  { name: 'gets no end that it had not', end: null, start: at(9, 14), newEnd: null },
  { name: 'had no hours before', allDay: true, end: at(9, 0), start: at(9, 14), newEnd: null },
])('a task that begins at another time $name', ({ end, start, newEnd, allDay = false }) => {
  // A whole day is stored without a dateTime, so there is no length to keep.
  const stored = allDay ? (date: Date) => ({ date, dateTime: null, timeZone: null }) : timed
  const task = { start: stored(at(8, 10)), end: end && stored(end) }
  expect(timesFromStart(task, start)).toEqual({ start, end: newEnd })
})
