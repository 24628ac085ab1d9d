import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { fetchWithinLimits } from './fetchWithinLimits'

async function serve(listener: RequestListener): Promise<string> {
  const server = createServer(listener)
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => server.close().closeAllConnections())
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

test('a token does not follow a redirect to another host', async () => {
  const other = await serve((request, response) => response.writeHead(403).end(request.headers.authorization ?? 'none'))
  const url = await serve((_request, response) => response.writeHead(307, { location: other }).end())
  const answer = await fetchWithinLimits({ url, method: 'POST', body: '{}', headers: { authorization: 'secret' } })
  expect([answer.status, new TextDecoder().decode(answer.body)]).toEqual([403, 'none'])
})

test('a name and a password in the address sign in', async () => {
  const url = await serve((request, response) => response.end(request.headers.authorization))
  const { body } = await fetchWithinLimits({ url: url.replace('//', '//ann%40home:p%C3%A4ss@') })
  expect(new TextDecoder().decode(body)).toBe(`Basic ${Buffer.from('ann@home:päss').toString('base64')}`)
})

test.each<{ failure: string; timeout?: number; answer: RequestListener }>([
  { failure: 'too large', answer: (_request, response) => response.write('x'.repeat(2000)) },
  { failure: 'timeout', timeout: 100, answer: (_request, response) => response.write('x') },
  { failure: 'unreachable', answer: (_request, response) => response.writeHead(302, { location: 'file:///' }).end() },
])('gives up: $failure', async ({ failure, timeout, answer }) => {
  const url = await serve(answer)
  expect(await fetchWithinLimits({ url, maxBytes: 1000, timeout })).toMatchObject({ status: -1, failure })
})
