import { expect, test } from 'vitest'
import { withScheme } from './addresses'

test.each([
  { address: 'example.org', complete: 'https://example.org' },
  { address: 'ftp://example.org', complete: 'ftp://example.org' },
  { address: '//example.org', complete: '//example.org' },
  { address: 'HTTP://example.org', complete: 'https://HTTP://example.org' },
])('$address', ({ address, complete }) => {
  expect(withScheme(address)).toBe(complete)
})
