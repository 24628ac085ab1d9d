// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { UnnoticedDialog } from './UnnoticedDialog'

const key = (key: string, timeStamp: number) =>
  Object.defineProperty(new KeyboardEvent('keydown', { key }), 'timeStamp', { value: timeStamp })

let draw: () => void
beforeEach(() => {
  vi.spyOn(performance, 'now').mockReturnValue(5000)
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => (draw = run))
})

test.each([
  { world: 'somebody goes on without looking', times: [5400, 6300, 7200], taken: 3 },
  { world: 'a busy window hears late of what was typed before', times: [3000, 3100], taken: 2 },
  { world: 'somebody has looked up', times: [5400, 6500], taken: 1 },
])('$world: $taken keys are for the text', ({ times, taken }) => {
  const dialog = new UnnoticedDialog([])
  draw()
  draw()
  expect(times.filter(time => dialog.takes(key('a', time)))).toHaveLength(taken)
  expect(dialog.typed).toHaveLength(taken)
  expect(dialog.takeAnswer()).toBeUndefined()
})

test('Enter alone is for the dialog, and so is Escape', () => {
  const dialog = new UnnoticedDialog([])
  expect(dialog.takes(key('Escape', 5100))).toBe(false)
  expect(dialog.takes(key('Enter', 5100))).toBe(true)
  expect(dialog.takeAnswer()?.key).toBe('Enter')
  expect(dialog.typed).toEqual([])
})
