/*
 * Checks how often a request to GitHub is sent, where it goes and which status comes back, with
 * the global `fetch` replaced by a stub. The service is given no `sendOnce`, so its writes reach
 * the stub as well.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { GithubCloudService } from './GithubCloudService'

const tokens = { current: () => Promise.resolve('ours'), renew: () => Promise.resolve(null) }
const service = new GithubCloudService({ platform: 'web', githubProxyUrl: 'https://backend.example/proxy' }, tokens)

function answerWith(status: number, headers: Record<string, string> = {}, message = 'No') {
  // Status 0 stands for a broken line: the promise rejects, as that of `fetch` does, and the
  // service reports -1.
  const fetch = vi.fn((_address: string, _request: RequestInit) =>
    status ? Promise.resolve(Response.json({ message }, { status, headers })) : Promise.reject(new TypeError('down')),
  )
  vi.stubGlobal('fetch', fetch)
  return fetch
}
afterEach(() => vi.unstubAllGlobals())

// A 403 counts as a limit only with a telling header or wording. Then `retryAt` is set and the
// loop stops after one request; a bare 403 is tried three times.
test.each([
  { name: 'a read is tried three times', method: 'GET', status: 500, requests: 3 },
  { name: 'a comment that may have arrived is not repeated', method: 'POST', status: 502, requests: 1 },
  { name: 'nor one whose answer was lost', method: 'POST', status: 0, requests: 1 },
  { name: 'a rate limit is not pressed', method: 'GET', status: 403, headers: { 'retry-after': '9' }, requests: 1 },
  {
    name: 'nor one for bursts that does not say how long it lasts',
    method: 'GET',
    status: 403,
    message: 'You have exceeded a secondary rate limit. Please wait a few minutes before you try again.',
    requests: 1,
  },
  { name: 'a repository that is closed is no limit', method: 'GET', status: 403, requests: 3 },
])('$name', async ({ method, status, headers, message, requests }) => {
  const fetch = answerWith(status, headers, message)
  const answer = await service.request({ url: `${method} /user`, accessToken: 'theirs' })
  expect([answer.data, answer.status, fetch.mock.calls.length]).toEqual([null, status || -1, requests])
})

test('a link to another host gets no token, and one of an Enterprise server goes through the proxy', async () => {
  const fetch = answerWith(200)
  const account = { accessToken: 'theirs', baseUrl: 'https://git.example/api/v3' }
  // The host merely begins like the API's. The comparison includes the slash after the base path,
  // so this request ends before `fetch`.
  await service.request({ ...account, url: 'GET https://git.example.org/api/v3/user' })
  await service.request({ ...account, url: 'GET https://git.example/api/v3/repositories/1/issues?after=a%3D' })
  expect(fetch.mock.calls.map(([address]) => address)).toEqual([
    'https://backend.example/proxy/repositories/1/issues?after=a%3D&per_page=100',
  ])
})

test('a refusal by our own backend says nothing about the token for GitHub', async () => {
  // Each call needs a new `Response`, since a body can be read only once and the GET is repeated.
  const fetch = vi.fn(() => Promise.resolve(Response.json({ error: 'unauthorized' }, { status: 401 })))
  vi.stubGlobal('fetch', fetch)
  const signedOut = { current: () => Promise.resolve(null), renew: () => Promise.resolve(null) }
  const config = { platform: 'web', githubProxyUrl: 'https://backend.example/proxy' } as const
  const asked = { url: 'GET /user', accessToken: 'theirs', baseUrl: 'https://git.example/api/v3' }
  for (const tokens of [signedOut, { ...signedOut, current: () => Promise.resolve('ours') }])
    expect((await new GithubCloudService(config, tokens).request(asked)).status).toBe(407)
})
