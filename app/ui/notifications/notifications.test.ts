// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createVNode, render } from 'vue'
import MiscNotification from './MiscNotification.vue'
import { NotificationService } from './NotificationService'

const container = document.createElement('div')
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  render(null, container)
  vi.useRealTimers()
})

function showToast(bind: object) {
  const close = vi.fn()
  render(createVNode(MiscNotification, { displayText: 'Page archived', ...bind, onClose: close }), container)
  return close
}

test('a toast closes five seconds after it was last hovered', () => {
  const close = showToast({})
  vi.advanceTimersByTime(4000)
  container.firstElementChild!.dispatchEvent(new MouseEvent('mouseover'))
  vi.advanceTimersByTime(4900)
  expect(close).not.toHaveBeenCalled()
  vi.advanceTimersByTime(100)
  expect(close).toHaveBeenCalledOnce()
})

test.each([
  { bind: { action: 'redirect' }, buttons: ['', 'Show'] },
  { bind: { action: 'redirect', actionText: 'Show page' }, buttons: ['', 'Show page'] },
  { bind: { actionText: 'Show page' }, buttons: [''] },
])('bound to $bind, a toast has the buttons $buttons', ({ bind, buttons }) => {
  const callback = vi.fn()
  const close = showToast({ ...bind, callback })
  const shown = [...container.querySelectorAll('button')]
  expect(shown.map(button => button.textContent)).toEqual(buttons)
  shown.at(-1)!.click()
  expect([close.mock.calls.length, callback.mock.calls.length]).toEqual([1, buttons.length - 1])
})

test('a toast takes the place of the last one with its subject', () => {
  const service = new NotificationService()
  const show = (displayText: string, subject?: string) =>
    service.show({ component: MiscNotification, bind: { displayText }, subject })
  show('MOON-1 updated', 'MOON-1')
  show('MOON-2 updated', 'MOON-2')
  show('Page archived')
  show('Page archived')
  show('MOON-1 could not be changed', 'MOON-1')
  expect(service.toasts.map(({ bind }) => bind['displayText'])).toEqual([
    'MOON-2 updated',
    'Page archived',
    'Page archived',
    'MOON-1 could not be changed',
  ])
})
