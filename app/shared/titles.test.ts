import { expect, test } from 'vitest'
import { parseDailyDocTitle } from './titles'

test.each([
  { text: '2024-05-10', day: { dailyDoc: '2024-05-10', title: '' } },
  { text: '2024.05.10 Notes', day: { dailyDoc: '2024-05-10', title: 'Notes' } },
  { text: 'Notes 2024-05-10', day: null },
  { text: '2024-05.10', day: null },
  { text: '2024-19-39', day: null },
  { text: '2023-02-29', day: null },
])('the day of "$text"', ({ text, day }) => {
  expect(parseDailyDocTitle(text)).toEqual(day)
})
