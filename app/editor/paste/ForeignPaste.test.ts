// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { readForeignHtml } from './ForeignPaste'

test.each([
  ['a long title', `<p title="${'<div '.repeat(20_000)}">a<br>b</p>`],
  ['a long gap', `<p>a</p>${' '.repeat(100_000)}b<br>`],
])('text with %s is soon pasted', (_name, html) => {
  const start = performance.now()
  readForeignHtml(html)
  expect(performance.now() - start).toBeLessThan(2000)
})
