/*
 * Builds grids for months of 2026 and checks the number of weeks, the first day shown and that
 * each day of the month appears once as current.
 */
import { expect, test } from 'vitest'
import { createMonthGrid } from './monthGrid'

test.each([
  { name: 'begins with the asked weekday', month: '2026-07-01', weekStart: 1, first: 29, weeks: 5 },
  { name: 'needs four weeks only', month: '2026-02-01', weekStart: 0, first: 1, weeks: 4 },
  { name: 'needs six weeks', month: '2026-08-01', weekStart: 0, first: 26, weeks: 6 },
  { name: 'fills up to six weeks', month: '2026-02-01', weekStart: 0, first: 1, weeks: 6, sixWeeks: true },
] as const)('a month $name', ({ month, weekStart, first, weeks, ...options }) => {
  // A date without an hour would be read as UTC and could land in the month before.
  const grid = createMonthGrid(new Date(`${month}T12:00`), weekStart, 'sixWeeks' in options)
  expect(grid).toHaveLength(weeks)
  expect(grid[0]![0]!.text).toBe(String(first))
  // Day 0 is the last day of the previous month: "07" gives index 7, August, and so 31 July.
  expect(grid.flat().filter(day => day.current)).toHaveLength(new Date(2026, Number(month.slice(5, 7)), 0).getDate())
})
