// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { mountControl, press } from '../testing/mountControl'
import CInput from './CInput.vue'

test.each([
  { key: 'ArrowDown', order: ['keydown:down', 'keydown'] },
  { key: 'Enter', order: ['keydown', 'keydown.enter'] },
  { key: 'Escape', order: ['keydown', 'keydown.esc'] },
])('$key is told as $order', async ({ key, order }) => {
  const events = ['keydown', 'keydown:down', 'keydown:up', 'keydown.enter', 'keydown.esc', 'keydown.tab']
  const input = await mountControl(CInput, {}, events)
  await press(input.root.querySelector('input')!, key)
  expect(input.heard().map(({ event }) => event)).toEqual(order)
  input.unmount()
})
