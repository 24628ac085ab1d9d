import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { parseQuickAddText } from '@/shared/quickAdd'
import { dayOfHeading } from './dayOfHeading'

/** A Wednesday. */
beforeAll(() => void vi.useFakeTimers({ now: new Date('2025-03-12T10:00:00'), toFake: ['Date'] }))
afterAll(() => void vi.useRealTimers())

test.each([
  ['Monday', '2025-03-17'],
  ['Monday:', '2025-03-17'],
  ['Sat', '2025-03-15'],
  ['Fri Mar 21', '2025-03-21'],
  ['Monday 24', '2025-03-24'],
  ['Wednesday (Mar 19)', '2025-03-19'],
  ['Thursday - errands', '2025-03-13'],
  ['Sat: family', '2025-03-15'],
  ['Monday Meeting', '2025-03-17'],
  ['Jan 3', undefined],
  ['Wednesday', undefined],
  ['Monday 9am', undefined],
  ['Monday at 7', undefined],
  ['Mondays', undefined],
  ['Mon-Fri', undefined],
  ['Sat/Sun', undefined],
  ['Weekend', undefined],
  ['Next week', undefined],
  ['SAT prep', undefined],
  ['Sun care', undefined],
  ['Mon projet', undefined],
  ['Report by Friday', undefined],
  ['Notes', undefined],
])('the heading "%s" is the day %s', async (heading, day) => {
  expect(await dayOfHeading(heading, text => Promise.resolve(parseQuickAddText(text)))).toBe(day)
})
