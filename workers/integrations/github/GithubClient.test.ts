import { expect, test, vi } from 'vitest'
import { lockedKeyRing, SEALED_ON_DEVICE } from '@/shared/integrations'
import { GithubClient } from './GithubClient'

test('a token that a locked key ring holds back is not sent, and does not count as refused', async () => {
  const [invoke, onRefused] = [vi.fn(() => ({ data: null, status: 401 })), vi.fn()]
  const account = { data: { credentials: `${SEALED_ON_DEVICE}x` } }
  const client = new GithubClient({ invoke } as never, account as never, { onRefused })
  await expect(client.request('GET /user')).rejects.toThrow(lockedKeyRing)
  expect([invoke, onRefused].map(called => called.mock.calls.length)).toEqual([0, 0])
})
