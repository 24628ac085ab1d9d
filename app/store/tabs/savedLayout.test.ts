import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readSavedLayout } from './savedLayout'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each([
  { now: '2024-05-10T21:00', day: '2024-05-02T10:00', why: 'a window that is loaded anew keeps its day' },
  { now: '2024-05-11T07:00', day: '2024-05-11T07:00', why: 'the next morning it is today' },
])('My Day, left at 2024-05-10T20:00 on another day, stands on $day at $now: $why', ({ now, day }) => {
  vi.setSystemTime(new Date(now))
  const tab = (date: string) => ({
    entityId: 'my_day',
    type: 'my_day',
    data: { panelOpen: true, date: new Date(date) },
  })
  const updatedAt = new Date('2024-05-10T20:00').toISOString()
  const [group] = readSavedLayout({ updatedAt, tabGroups: [{ tabs: [tab('2024-05-02T10:00')] }] })
  expect(group?.tabs).toEqual([tab(day)])
})
