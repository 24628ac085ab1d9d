import { expect, test } from 'vitest'
import { base64ToBytes, bytesFromValues, bytesToBase64 } from './bytes'

test('bytes survive base64 and JSON, also those of a large image', () => {
  const bytes = Uint8Array.from({ length: 200_000 }, (_, index) => index * 7)
  expect(base64ToBytes(bytesToBase64(bytes))).toEqual(bytes)
  expect(bytesFromValues(JSON.parse(JSON.stringify(bytes.subarray(0, 12))) as Record<string, number>)).toEqual(
    bytes.slice(0, 12),
  )
})
