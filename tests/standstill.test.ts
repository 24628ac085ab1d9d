import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, onTestFinished, test } from 'vitest'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { openFirstWebVault } from './harness/openFirstWebVault'
import { openPage } from './harness/openPage'
import { type Application, startApplication } from './harness/startApplication'
import { startBackend } from './harness/startBackend'
import { startWebBrowser } from './harness/startWebBrowser'

/** Each group repeats the one before it ten times, and the last is a hundred million circles. */
const groups = Array.from({ length: 8 }, (_, id) => `<g id="g${id + 1}">${`<use href="#g${id}"/>`.repeat(10)}</g>`)
const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"><defs><circle id="g0" r="9"/>${groups.join('')}</defs><use href="#g8"/></svg>`

const server = createServer((_request, response) =>
  response.writeHead(200, { 'Content-Type': 'image/svg+xml' }).end(drawing),
)
let application: Application
let elsewhere: string

beforeAll(async () => {
  await new Promise<void>(listening => server.listen(0, '127.0.0.1', listening))
  elsewhere = `http://127.0.0.1:${(server.address() as AddressInfo).port}/badge`
  application = await startApplication({
    files: { 'Plan.md': 'words', 'Drawings.md': `![](drawing.svg)\n\n![](${elsewhere})`, 'drawing.svg': drawing },
  })
  await openFirstVault(application.page)
  await exposeServices(application.page)
})
afterAll(async () => {
  server.close()
  await application.remove()
})

test('words stand in for drawings that would hold up the window, wherever they come from', async () => {
  const { page } = application
  await openPage(page, 'Drawings')
  await page.waitForFunction(() => {
    const pictures = [...document.querySelectorAll<HTMLImageElement>('.ProseMirror img')]
    return pictures.length === 2 && pictures.every(({ naturalWidth }) => naturalWidth > 300)
  })
})

test('a page with which the window had to be ended is not drawn again unasked', async () => {
  await openPage(application.page, 'Plan')
  await wait(1000)
  application.page
    .evaluate(() => {
      for (;;);
    })
    .catch(() => {})
  await wait(12_000)
  await application.kill()
  await application.start()

  const { page } = application
  await page.locator('button ::-p-text(Show this page)').click()
  await page.waitForSelector('.ProseMirror ::-p-text(words)')
}, 60_000)

test('in a browser it is the same, for people with an account and for readers of a published page', async () => {
  const backend = await startBackend({ VELNOR_ALLOW_PRIVATE_ADDRESSES: 'true' })
  const browser = await startWebBrowser()
  onTestFinished(async () => {
    browser.process()?.kill('SIGKILL')
    await backend.remove()
  })
  const tab = await browser.newPage()
  const account = await backend.register()
  await openFirstWebVault(tab, backend, account)
  await tab.locator('button::-p-text(Continue)').click()
  await tab.waitForSelector('#sidebar ::-p-text(Next Steps)')

  const [vault] = (await account.http.request<{ id: string }[]>('GET', '/api/v1/vaults')).data!
  const content = `<p>words</p><img src="${elsewhere}">`
  const body = { id: crypto.randomUUID(), title: 'Badges', content, sharingUuid: 'badges', projectId: null }
  await account.http.request('POST', `/api/v1/${vault!.id}/documents`, { body })
  await tab.locator('#sidebar ::-p-text(Badges)').click()
  const reader = await (await browser.createBrowserContext()).newPage()
  await reader.goto(`${backend.url}/d/badges`)
  for (const page of [tab, reader]) {
    // The words that stand in for it are wider than the drawing.
    await page.waitForFunction(() => [...document.images].some(({ naturalWidth }) => naturalWidth > 300))
  }

  await tab.bringToFront()
  await tab.evaluate(
    () =>
      void setTimeout(() => {
        for (;;);
      }),
  )
  await wait(12_000)
  const next = await tab.browserContext().newPage()
  await next.goto(backend.url)
  await next.locator('button ::-p-text(Show this page)').click()
  await next.waitForSelector('.ProseMirror ::-p-text(words)')
}, 180_000)
