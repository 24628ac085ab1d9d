import { expect, test } from 'vitest'
import { isTooLargeToDraw } from './isTooLargeToDraw'

test.each([
  ['60,000 lines', '<p>a</p>'.repeat(60_000), true],
  ['20,000 lines', '<p>See #a and #b</p>'.repeat(20_000), false],
  ['a picture that a line defines', `<p>[image1]: &lt;data:image/png;base64,${'A'.repeat(5_000_000)}&gt;</p>`, false],
])('%s', (_name, content, isTooLarge) => {
  expect(isTooLargeToDraw(content)).toBe(isTooLarge)
})
