/*
 * Feeds typed texts to the reader on both kinds of clock and compares minutes from midnight, with
 * null for what is no time.
 */
import { expect, test } from 'vitest'
import { TimeFormat } from '@/shared/constants'
import { readTypedTime } from './readTypedTime'

test.each([
  ['4pm', 16],
  ['4 p.m.', 16],
  ['12am', 0],
  ['12:30 PM', 12.5],
  ['930am', 9.5],
  ['17', 17],
  ['1630', 16.5],
  ['9.30', 9.5],
  ['17h', 17],
  ['24:00', null],
  ['13pm', null],
  ['9:75', null],
  ['soon', null],
])('"%s" is %s o\'clock', (typed, hours) => {
  expect(readTypedTime(typed, { timeFormat: TimeFormat.HOUR_24 })).toBe(hours === null ? null : hours * 60)
})

// A leading zero settles the half of the day, so "02:00" stays at 2. After 21 o'clock, "1" finds
// no later time that day and falls back to 1.
test.each([
  ['2:00', undefined, 14],
  ['12', undefined, 12],
  ['8:30', undefined, 8.5],
  ['02:00', undefined, 2],
  ['2am', undefined, 2],
  ['11', 21, 23],
  ['1', 11, 13],
  ['1', 21, 1],
])('on a clock of twelve hours "%s" after %s is %s o\'clock', (typed, start, hours) => {
  const after = start && start * 60
  expect(readTypedTime(typed, { timeFormat: TimeFormat.HOUR_12, after })).toBe(hours * 60)
})
