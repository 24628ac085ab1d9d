import { expect, test } from 'vitest'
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
  expect(readTypedTime(typed)).toBe(hours === null ? null : hours * 60)
})
