import type { HTTPRequest } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './harness/startApplication'

let application: Application

/** The boot page alone: the application never arrives. */
beforeAll(async () => {
  application = await startApplication({ config: { systemFrame: false }, watchesRequests: true })
  const { page } = application
  await page.setCacheEnabled(false)
  await page.setRequestInterception(true)
  page.on('request', (request: HTTPRequest) => {
    void (request.resourceType() === 'script' ? request.abort() : request.continue())
  })
})
afterAll(() => application.remove())

test.each([
  { name: 'nothing stored', expected: { theme: 'dark', width: '250px', loader: 'loading-wrapper' } },
  {
    name: "the host's theme wins",
    host: 'LIGHT',
    local: { theme: 'DARK', 'velnor-window': '{"panel":{}}', 'skeleton-loader': 'true' },
    expected: { theme: 'light', width: '250px', loader: 'main-loader' },
  },
  {
    name: 'the saved width of the sidebar',
    local: { theme: 'LIGHT', 'velnor-window': '{"misc":{"sidebarWidth":312}}', 'skeleton-loader': 'false' },
    expected: { theme: 'light', width: '312px', loader: 'loading-wrapper' },
  },
  {
    name: 'unreadable settings keep no other step from its work',
    local: { theme: 'LIGHT', 'velnor-window': '{', 'skeleton-loader': 'yes' },
    expected: { theme: 'light', width: '250px', loader: undefined },
  },
])('$name', async ({ host, local = {}, expected }) => {
  const { page } = application
  await page.evaluate(
    (theme, entries) => {
      if (theme) window.hostBridge!.store.set('theme', theme)
      else window.hostBridge!.store.delete('theme')
      localStorage.clear()
      for (const [key, value] of Object.entries<string>(entries)) localStorage.setItem(key, value)
    },
    host,
    local,
  )
  await page.reload()

  const seen = await page.evaluate(() => ({
    theme: document.documentElement.className,
    width: document.getElementById('sidebar')!.style.width,
    loader: document.querySelector('#app > .show')?.id,
  }))
  expect(seen).toEqual(expected)
})

test('its window buttons work, and it hands over the configuration', async () => {
  const { page } = application
  await page.evaluate(() => localStorage.setItem('skeleton-loader', 'true'))
  await page.reload()
  expect(await page.evaluate(() => window.config)).toMatchObject({ platform: 'desktop', os: 'linux', env: 'test' })
  await page.click('#boot-close')
  expect(await application.ended).toBe('quit')
})
