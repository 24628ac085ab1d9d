import { expect, test, vi } from 'vitest'
import { clockHeader } from '@/shared/cloud/contract'
import { keepForOffline } from './keepForOffline'

test('what a proxy answers in place of the backend is not kept', async () => {
  const kept: string[] = []
  const cache = { keys: () => Promise.resolve([]), put: (file: string) => kept.push(file) }
  vi.stubGlobal('caches', { open: () => Promise.resolve(cache) })
  vi.stubGlobal('navigator', { serviceWorker: { register: () => Promise.resolve() } })
  vi.stubGlobal('fetch', (path: string) => {
    const headers = { [clockHeader]: '1' }
    return Promise.resolve(new Response('["/a.js","/b.js"]', path === '/b.js' ? {} : { headers }))
  })
  await expect(keepForOffline()).rejects.toThrow('/b.js')
  expect(kept).toEqual(['/a.js'])
})
