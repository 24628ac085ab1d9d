// @vitest-environment jsdom
import { createApp, h, nextTick, shallowRef } from 'vue'
import { expect, test } from 'vitest'
import { icon, lines } from './icon'

test('every icon has its whole picture, also in another size', async () => {
  const Cross = icon(lines('M0 0L24 24', 'M24 0L0 24'))
  const size = shallowRef(14)
  const root = document.createElement('div')
  const app = createApp({ render: () => [h(Cross, { size: size.value }), h(Cross, { size: 14 })] })
  app.mount(root)
  const look = () =>
    [...root.querySelectorAll('svg')].map(svg => [svg.getAttribute('width'), svg.querySelectorAll('g > path').length])
  expect(look()).toEqual([
    ['14', 2],
    ['14', 2],
  ])

  size.value = 70
  await nextTick()
  expect(look()).toEqual([
    ['70', 2],
    ['14', 2],
  ])
  app.unmount()
})
