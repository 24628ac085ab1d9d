import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { eventually } from './harness/eventually'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
let port: number

/** One server under two names: that of our service, and that of somebody else. */
const server = createServer((request, response) => {
  response.setHeader('Content-Type', 'text/html').end(`<title>${request.headers.host}</title>`)
})

beforeAll(async () => {
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  port = (server.address() as AddressInfo).port
  application = await startApplication({ config: { baseUrl: `http://127.0.0.1:${port}` } })
})
afterAll(async () => {
  server.close()
  await application.remove()
})

test('in the login window only pages of the service itself are heard', async () => {
  const { page } = application
  await page.evaluate(() => {
    const heard: unknown[] = []
    Object.assign(window, { heard })
    window.hostBridge!.on('login', data => heard.push(data))
    window.hostBridge!.on('received-link', (...data) => heard.push(data))
  })
  const heard = () => page.evaluate(() => (window as unknown as { heard: unknown[] }).heard)

  const authorize = `http://127.0.0.1:${port}/integrations/github/authorize`
  expect(await page.evaluate(address => window.hostBridge!.openExternalLogin(address), authorize)).toBe(true)
  const login = await eventually(async () => {
    const found = (await page.browser().pages()).find(other => other.url() === authorize)
    expect(found).toBeDefined()
    return found!
  })

  const speak = (who: string) =>
    login.evaluate(who => {
      window.hostBridge!.login(`login of ${who}`)
      window.hostBridge!.addIntegration(`integration of ${who}`)
      return Object.keys(window.hostBridge!)
    }, who)

  await login.goto(`http://localhost:${port}/`)
  await speak('a stranger')
  await login.goto(`http://127.0.0.1:${port}/done`)
  expect(await speak('the service')).toEqual(['login', 'addIntegration', 'closeExternalLogin'])

  await eventually(async () => expect(await heard()).toHaveLength(2))
  expect(await heard()).toEqual(['login of the service', ['integration-add', 'integration of the service']])

  await login.evaluate(() => window.hostBridge!.closeExternalLogin())
  await eventually(async () => expect(await page.browser().pages()).toHaveLength(1))
})
