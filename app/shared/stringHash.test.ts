import { expect, test } from 'vitest'
import { colorFromString } from './colors'
import { stringHash } from './stringHash'

test.each([
  // Published values of MurmurHash3: the bytes 21 43 65 87 and 21 43.
  { text: '\u4321\u8765', seed: 0, hash: 0xf55b516b },
  { text: '\u4321\u8765', seed: 0x5082edee, hash: 0x2362f9de },
  { text: '\u4321', seed: 0, hash: 0xa0f7b07a },
  { text: '', seed: 0, hash: -1 },
])('hashes as everybody else does', ({ text, seed, hash }) => {
  expect(stringHash(text, seed)).toBe(hash)
})

test('a text without letters has no colour', () => {
  expect(colorFromString('')).toBeUndefined()
  expect(colorFromString('work')).toMatch(/^#/)
})
