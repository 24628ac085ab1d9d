import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { sharingLink, validEmail } from '.'
import { fetchWhileAlive } from './fetchWhileAlive'

test.each([
  ['a@b.cc', true],
  [`o'neil+x@${'b'.repeat(63)}.cc`, true],
  [`a@${'b'.repeat(64)}.cc`, false],
  ['a@localhost', false],
  ['a b@c.dd', false],
  ['a@b-.cc', false],
  ['a@b.cc\nBcc: x@y.zz', false],
])('%j as an address: %s', (text, isValid) => {
  expect(validEmail(text)).toBe(isValid)
})

test.each([
  ['https://api.example.org', 'https://sharing.example.org/d/id'],
  ['https://euapi-1.example.org', 'https://sharing.example.org/d/id'],
  ['https://stage-api.example.org', 'https://stagesharing.example.org/d/id'],
  ['http://127.0.0.1:4870', 'http://127.0.0.1:4870/d/id'],
])('%s publishes at %s', (baseUrl, link) => {
  expect(sharingLink(baseUrl, 'd', 'id')).toBe(link)
})

test('an answer may take longer than a line may be silent', async () => {
  const server = createServer(async ({ url }, response) => {
    for (let part = 0; part < 8; part++) {
      response.write('part ')
      await wait(url === '/slow' ? 100 : 1000)
    }
    response.end()
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const read = async (path: string) => {
    const address = new URL(path, `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
    return (await fetchWhileAlive(address, { timeout: 2000 }, 400)).text()
  }
  expect(await read('/slow')).toBe('part '.repeat(8))
  await expect(read('/silent')).rejects.toThrow('silent')
  server.closeAllConnections()
  server.close()
})
