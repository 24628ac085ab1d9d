import { expect, test } from 'vitest'
import { createSrpClient, createSrpVerifier } from '.'

test('the verifier is that of RFC 5054', async () => {
  const client = await createSrpClient('ann@example.org', 'pässword')
  const { verifier } = client.createVerifier(Uint8Array.from({ length: 32 }, (_, index) => index))
  expect(verifier).toHaveLength(1024)
  expect(verifier.slice(0, 32)).toBe('f4f03582f56c8ef6874e50d7552c95a1')
  expect(verifier.slice(-32)).toBe('f5e6549221fecf1dd954b9f339e042f9')
})

test('the same password is never kept as the same text', async () => {
  const [first, second] = [await createSrpVerifier('ann', 'secret'), await createSrpVerifier('ann', 'secret')]
  expect(first.salt).toMatch(/^[\da-f]{64}$/)
  expect(first.verifier).not.toBe(second.verifier)
})
