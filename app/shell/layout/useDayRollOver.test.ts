// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createVNode, render } from 'vue'
import { toDayKey } from '@/shared/dates'
import type { RuntimeConfig } from '@/shared/config'
import { TabType } from '@/shared/constants'
import { useDailyDocStore, useTabsStore } from '@/store'
import { openTestWindow } from '@/store/testing/openTestWindow'
import type { HostEvents } from '../../../bridge/HostEvents'
import { useDayRollOver } from './useDayRollOver'

const container = document.createElement('div')
const hostSends: Partial<Record<keyof HostEvents, () => void>> = {}
window.hostBridge = {
  on: (event: keyof HostEvents, callback: () => void) => (hostSends[event] = callback),
  setQCShortcut: () => {},
} as unknown as typeof window.hostBridge

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  render(null, container)
  vi.useRealTimers()
})

function showLayout(time: string, platform: RuntimeConfig['platform'] = 'desktop') {
  vi.setSystemTime(new Date(time))
  const { app, services } = openTestWindow(undefined, { platform })
  const tab = services.tabs.createNewTabObject(TabType.MY_DAY, TabType.MY_DAY, { date: new Date() })
  useTabsStore().openTab({ tab })
  const layout = createVNode({ setup: () => (useDayRollOver(), () => null) })
  layout.appContext = app._context
  render(layout, container)
  const shownDay = () => toDayKey(services.tabs.getTabData(tab.id)?.date as Date)
  return { services, shownDay }
}

const minutes = (count: number) => count * 60_000

test.each([
  { from: '2024-05-10T23:50', wait: minutes(180), day: '2024-05-10', why: 'midnight is not the end of the day' },
  { from: '2024-05-10T23:50', wait: minutes(195), day: '2024-05-11', why: 'three in the morning is' },
  { from: '2024-05-11T03:10', wait: minutes(60), day: '2024-05-11', why: 'it ends once' },
  { from: '2024-05-10T23:50', wait: minutes(195), day: '2024-05-11', why: 'also behind another tab', isBehind: true },
])('after $from, My Day shows $day: $why', ({ from, wait, day, isBehind }) => {
  const { services, shownDay } = showLayout(from)
  const other = services.tabs.createNewTabObject(TabType.NEW, TabType.NEW)
  if (isBehind) useTabsStore().openTab({ tab: other, openInNewTab: true, shouldActivateTab: true })
  vi.advanceTimersByTime(wait)
  expect([shownDay(), toDayKey(useDailyDocStore().date)]).toEqual([day, day])
})

test('a clock that jumps over the hour before still reaches the new day', () => {
  const { shownDay } = showLayout('2024-03-30T23:00')
  vi.setSystemTime(new Date('2024-03-31T01:57'))
  vi.advanceTimersByTime(0)
  vi.setSystemTime(new Date('2024-03-31T03:01'))
  vi.advanceTimersByTime(minutes(5))
  expect(shownDay()).toBe('2024-03-31')
})

const hostTells = () => hostSends['system:resume']?.()
const personReturns = () => window.dispatchEvent(new Event('focus'))
const personWrites = () => window.dispatchEvent(new Event('input'))

test.each([
  { slept: '2024-05-11T08:00', wake: hostTells, day: '2024-05-11', newDays: 1 },
  { slept: '2024-05-11T08:00', wake: personReturns, day: '2024-05-11', newDays: 1 },
  { slept: '2024-05-11T01:00', wake: hostTells, day: '2024-05-10', newDays: 0 },
])('a computer that sleeps until $slept shows $day', ({ slept, wake, day, newDays }) => {
  const { services, shownDay } = showLayout('2024-05-10T22:00')
  const newDay = vi.fn()
  services.events.on('new-day', newDay)
  vi.setSystemTime(new Date(slept))
  vi.advanceTimersByTime(minutes(5))
  wake()
  expect([shownDay(), newDay.mock.calls.length]).toEqual([day, newDays])
})

test('a window that stays open says "today" from midnight on', () => {
  showLayout('2024-05-10T23:50')
  vi.advanceTimersByTime(minutes(11))
  expect(toDayKey(useDailyDocStore().now)).toBe('2024-05-11')
})

test('once a clock that ran ahead is right, My Day shows the right day also to whoever has just written', () => {
  const { shownDay } = showLayout('2024-05-12T10:00')
  personWrites()
  vi.setSystemTime(new Date('2024-05-10T10:00'))
  personReturns()
  expect(shownDay()).toBe('2024-05-10')
})

test.each([
  { platform: 'desktop' as const, isHeld: true },
  { platform: 'mobile' as const, isHeld: false },
])('the first letter after a night waits for the new day on a $platform: $isHeld', ({ platform, isHeld }) => {
  showLayout('2024-05-10T23:50', platform)
  vi.setSystemTime(new Date('2024-05-11T08:00'))
  const letter = new KeyboardEvent('keydown', { key: 'm', cancelable: true })
  window.dispatchEvent(letter)
  expect(letter.defaultPrevented).toBe(isHeld)
})

test('My Day waits for whoever writes in it, also when they look into another window', () => {
  const { shownDay } = showLayout('2024-05-10T23:50')
  vi.advanceTimersByTime(minutes(180))
  for (let minute = 0; minute < 30; minute += 5) {
    personWrites()
    vi.advanceTimersByTime(minutes(5))
    personReturns()
  }
  expect(shownDay()).toBe('2024-05-10')
  vi.advanceTimersByTime(minutes(10))
  expect(shownDay()).toBe('2024-05-11')
})
