import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { type IncomingMessage, request, type RequestOptions } from 'node:http'
import { connect } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
let port = 0

beforeAll(async () => {
  application = await startApplication()
  const session = await application.page.browser().target().createCDPSession()
  const { commandLine } = await session.send('SystemInfo.getInfo')
  port = Number(/velnor\.localhost:80 127\.0\.0\.1:(\d+)/.exec(commandLine)![1])
})
afterAll(() => application.remove())

function ask(path: string, headers: RequestOptions['headers']): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const asked = request({ host: '127.0.0.1', port, path, headers })
    asked.once('response', resolve).once('upgrade', resolve).once('error', reject).end()
  })
}

const ours = { host: 'velnor.localhost' }
const upgrade = { connection: 'Upgrade', upgrade: 'websocket', 'sec-websocket-version': '13' }
const key = { 'sec-websocket-key': 'dGhlIHNhbXBsZSBub25jZQ==' }

test.each([
  { name: 'the page', headers: { ...ours, 'sec-fetch-dest': 'document' }, status: 200 },
  { name: 'a route of the page', path: '/auth/login', headers: { ...ours, 'sec-fetch-dest': 'document' }, status: 200 },
  { name: 'a web site that took our address', headers: { host: `rebound.example:${port}` }, status: 403 },
  { name: 'a browser of its own', headers: { host: `velnor.localhost:${port}` }, status: 403 },
  { name: 'another origin', headers: { ...ours, origin: 'https://evil.example' }, status: 403 },
  { name: 'a file outside the folder', path: '/..%2f..%2fmain.mjs', headers: ours, status: 403 },
  { name: 'the same with other signs', path: '/assets/%2e%2e/%2e%2e/main.mjs', headers: ours, status: 403 },
  { name: 'a broken address', path: '/%zz', headers: ours, status: 403 },
  { name: 'the settings without the secret', path: '/page-facts', headers: ours, status: 403 },
  { name: 'a connection without the secret', headers: { ...ours, ...upgrade, ...key }, status: 403 },
  {
    name: 'a connection with a guessed secret',
    headers: { ...ours, ...upgrade, ...key, 'sec-websocket-protocol': '0'.repeat(64) },
    status: 403,
  },
])('$name gets $status', async ({ path = '/', headers, status }) => {
  const { statusCode, headers: answered } = await ask(path, headers)
  expect(statusCode).toBe(status)
  if (status === 200) expect(answered['content-security-policy']).toMatch(/default-src 'none'; script-src 'self'/)
})

test('a refused connection that is cut off does the host no harm', async () => {
  for (let count = 0; count < 5; count++) {
    const socket = connect(port, '127.0.0.1')
    socket.write('GET / HTTP/1.1\r\nHost: velnor.localhost\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n')
    await once(socket, 'data')
    socket.resetAndDestroy()
  }
  expect((await ask('/', { ...ours, 'sec-fetch-dest': 'document' })).statusCode).toBe(200)
  expect(await readFile(join(application.profile, 'host.log'), 'utf8').catch(() => '')).not.toContain('ECONNRESET')
})

test('frames within the page get nothing from the host, and foreign scripts do not run', async () => {
  const seen = await application.page.evaluate(async () => {
    const frame = document.body.appendChild(document.createElement('iframe'))
    frame.srcdoc = '<p>'
    await new Promise(resolve => (frame.onload = resolve))
    const script = document.createElement('script')
    script.textContent = 'window.foreign = true'
    document.body.append(script)
    return [frame.contentWindow && 'hostBridge' in frame.contentWindow, 'foreign' in window]
  })
  expect(seen).toEqual([false, false])
})
