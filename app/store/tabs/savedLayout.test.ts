import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readSavedLayout } from './savedLayout'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const evening = '2024-05-10T20:00'
const late = '2024-05-11T00:30'

test.each([
  {
    left: evening,
    now: '2024-05-10T21:00',
    shows: '2024-05-02T10:00',
    why: 'a window that is loaded anew keeps its day',
  },
  { left: evening, now: late, shows: '2024-05-02T10:00', why: 'past midnight the day goes on' },
  { left: evening, now: '2024-05-11T07:00', shows: '2024-05-11T07:00', why: 'the next morning it is today' },
  { left: late, now: '2024-05-11T07:00', shows: '2024-05-11T07:00', why: 'also for whoever worked past midnight' },
])('My Day, left at $left on another day, stands on $shows at $now: $why', ({ left, now, shows }) => {
  vi.setSystemTime(new Date(now))
  const tab = (date: string) => ({
    entityId: 'my_day',
    type: 'my_day',
    data: { panelOpen: true, date: new Date(date) },
  })
  const updatedAt = new Date(left).toISOString()
  const [group] = readSavedLayout({ updatedAt, tabGroups: [{ tabs: [tab('2024-05-02T10:00')] }] })
  expect(group?.tabs).toEqual([tab(shows)])
})
