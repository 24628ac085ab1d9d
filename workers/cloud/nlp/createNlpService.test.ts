import { expect, test, vi } from 'vitest'
import { CloudHttp } from '@/shared/cloud'
import { clockHeader } from '@/shared/cloud/contract'
import type { CloudContext } from '../CloudContext'
import { createNlpService } from './createNlpService'

test.each([
  { name: 'a vault in the cloud asks the backend', isLocal: false, privateKeys: null, title: 'from the backend' },
  { name: 'a local vault keeps its text', isLocal: true, privateKeys: null, title: 'milk' },
  { name: 'an encrypted vault keeps its text', isLocal: false, privateKeys: 'sealed', title: 'milk' },
])('$name', async ({ isLocal, privateKeys, title }) => {
  const store: Record<string, unknown> = {
    'getters:vault/isActiveLocal': isLocal,
    'getters:auth/loggedIn': true,
    'getters:user/user': { id: 'a', privateKeys },
  }
  const context = { $config: { platform: 'web' }, invoke: (_: string, path: string) => Promise.resolve(store[path]) }
  const token = () => Promise.resolve('token')
  const http = new CloudHttp({ baseUrl: 'http://backend.test' }, { current: token, renew: token })
  const answer = Response.json({ text: 'from the backend' }, { headers: { [clockHeader]: '1' } })
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(answer)

  const result = await createNlpService(context as unknown as CloudContext, http).quickAdd('milk tomorrow')
  expect(result.title).toBe(title)
})
