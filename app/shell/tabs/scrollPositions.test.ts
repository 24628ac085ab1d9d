// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { PAGE_SCROLL, ScrollPositions } from './scrollPositions'

test('a window that is ended before its tabs are back leaves them their positions', () => {
  vi.useFakeTimers()
  const last = new ScrollPositions()
  last.tabsAreBack()
  last.set('a', 7, PAGE_SCROLL)
  vi.runAllTimers()

  new ScrollPositions().set('early', 1, PAGE_SCROLL)
  vi.runAllTimers()

  const next = new ScrollPositions()
  next.bringBack('b', 'a')
  expect(next.get('b', PAGE_SCROLL)).toBe(7)
})
