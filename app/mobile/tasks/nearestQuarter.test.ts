import { expect, test } from 'vitest'
import { nearestQuarter } from './nearestQuarter'

test.each([
  { now: [9, 7], time: [9, 0] },
  { now: [9, 53], time: [10, 0] },
  { now: [23, 53], time: [23, 45] },
])('$now becomes $time on the day of the task', ({ now, time }) => {
  expect(nearestQuarter(new Date(2025, 2, 5), new Date(2025, 0, 1, ...now))).toEqual(new Date(2025, 2, 5, ...time))
})
