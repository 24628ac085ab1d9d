// @vitest-environment jsdom
import { afterEach, beforeAll, expect, test } from 'vitest'
import { mountControl, press, type } from '../testing/mountControl'
import ADropDown from './ADropDown.vue'

const items = ['a', 'b', 'c', 'd'].map(id => ({ id, label: id.toUpperCase() }))
let list: Awaited<ReturnType<typeof mountControl>>

async function open(props: Record<string, unknown>) {
  list = await mountControl(ADropDown, { items, ...props }, ['change', 'close'])
  return list.root.querySelector('input')!
}
const rows = () => [...list.root.querySelectorAll('[role="option"]')].map(row => row.textContent.trim())
const highlighted = () => list.root.querySelector('.highlighted')?.textContent.trim()

beforeAll(() => {
  Element.prototype.scrollIntoView = () => {}
})
afterEach(() => list.unmount())

test('chosen rows come first, and stay in their place while they are ticked', async () => {
  const field = await open({ multi: true, search: true, value: ['c'] })
  expect(rows()).toEqual(['C', 'A', 'B', 'D'])

  list.root.querySelectorAll<HTMLElement>('[role="option"]').item(2).click()
  expect(list.heard()).toEqual([{ event: 'change', values: [['c', 'b']] }])
  // What was chosen can bring new items with it.
  Object.assign(list.props, { value: ['c', 'b'], items: [...items] })
  await press(field, 'ArrowUp')
  await press(field, 'Enter', { shiftKey: true })
  expect(rows()).toEqual(['C', 'A', 'B', 'D'])
  await press(field, 'Enter', { shiftKey: true })

  await type(field, 'd')
  await press(field, 'Enter', { shiftKey: true })
  expect(rows()).toEqual(['B', 'C', 'D', 'A'])
  expect(highlighted()).toBe('D')
})

test('arrows go round the ends, and Enter chooses and closes', async () => {
  await open({ value: 'a' })
  await press(window, 'ArrowUp')
  expect(highlighted()).toBe('D')
  await press(window, 'Enter')
  expect(list.heard()).toEqual([
    { event: 'change', values: ['d'] },
    { event: 'close', values: [] },
  ])
})

test('of a long list only the beginning is drawn, and search and arrows reach the rest', async () => {
  const field = await open({
    search: true,
    items: Array.from({ length: 300 }, (_, id) => ({ id: `${id}`, label: `#${id}` })),
  })
  expect(rows().length).toBeLessThan(300)
  await type(field, '#250')
  expect(rows()).toEqual(['#250'])
  await type(field, '')
  await press(field, 'ArrowUp')
  expect(highlighted()).toBe('#249')
})

test('a lone blank chooses the highlighted row and leaves the field empty', async () => {
  const field = await open({ multi: true, search: true, value: [] })
  await type(field, ' ')
  expect(list.heard()).toEqual([{ event: 'change', values: [['a']] }])
  expect(field.value).toBe('')
})

test('Enter without results only closes; with Shift and several choices it only chooses', async () => {
  const field = await open({ multi: true, search: true, value: [] })
  await press(field, 'Enter', { shiftKey: true })
  expect(list.heard()).toEqual([{ event: 'change', values: [['a']] }])

  await type(field, 'nothing like it')
  await press(field, 'Enter')
  expect(list.heard()).toEqual([{ event: 'close', values: [] }])
})
