import { expect, test } from 'vitest'
import { readPickedDate } from './readPickedDate'

test.each([
  { os: 'ios', value: '5/3/2025', format: 'd/M/yyyy', picked: new Date(2025, 2, 5) },
  { os: 'ios', value: '5/3/2025', format: 'M/d/yyyy', picked: new Date(2025, 4, 3) },
  { os: 'android', value: '2025-03-05T14:10:00.000', format: 'd/M/yyyy', picked: new Date(2025, 2, 5) },
  { os: 'android', value: '2025-03-05T14:10:00.000', format: 'H:mm', picked: new Date(2025, 0, 9, 14, 10) },
  { os: 'ios', value: undefined, format: 'H:mm', picked: null },
] as const)('$os answers $value for $format', ({ os, value, format, picked }) => {
  expect(readPickedDate(value, os, { mode: 'date', date: new Date(2025, 0, 9), is24h: true, format })).toEqual(picked)
})
