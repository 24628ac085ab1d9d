// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { UnnoticedDialog } from './UnnoticedDialog'

const key = (key: string, timeStamp: number) =>
  Object.defineProperty(new KeyboardEvent('keydown', { key }), 'timeStamp', { value: timeStamp })

let draw: () => void
beforeEach(() => {
  document.body.innerHTML = '<input>'
  document.querySelector('input')!.focus()
  vi.spyOn(performance, 'now').mockReturnValue(5000)
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => (draw = run))
})

test.each([
  { world: 'somebody goes on without looking', pressed: key('a', 5900), isTypedOver: true, isAnswer: false },
  { world: 'somebody has looked up', pressed: key('a', 6100), isTypedOver: false, isAnswer: false },
  { world: 'a busy window hears late of an Enter', pressed: key('Enter', 3000), isTypedOver: true, isAnswer: false },
  { world: 'Enter can be meant for both', pressed: key('Enter', 5100), isTypedOver: true, isAnswer: true },
  { world: 'Escape is for the dialog', pressed: key('Escape', 5100), isTypedOver: false, isAnswer: false },
  { world: 'Backspace is for the text', pressed: key('Backspace', 5100), isTypedOver: true, isAnswer: false },
])('while somebody writes: $world', ({ pressed, isTypedOver, isAnswer }) => {
  const dialog = new UnnoticedDialog(() => Promise.resolve())
  draw()
  draw()
  expect([dialog.isTypedOver(pressed), dialog.isAnswer(pressed)]).toEqual([isTypedOver, isAnswer])
})

test('while nobody writes, Enter is for the dialog at once, and only words are not', () => {
  document.querySelector('input')!.blur()
  const dialog = new UnnoticedDialog(() => Promise.resolve())
  expect([key('Enter', 5100), key('a', 5100)].map(pressed => dialog.isTypedOver(pressed))).toEqual([false, true])
})
