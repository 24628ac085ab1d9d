import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, test } from 'vitest'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { openPage } from './harness/openPage'
import { type Application, startApplication } from './harness/startApplication'

/** Each group repeats the one before it ten times, and the last is a hundred million circles. */
const groups = Array.from({ length: 8 }, (_, id) => `<g id="g${id + 1}">${`<use href="#g${id}"/>`.repeat(10)}</g>`)
const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"><defs><circle id="g0" r="9"/>${groups.join('')}</defs><use href="#g8"/></svg>`

const server = createServer((_request, response) =>
  response.writeHead(200, { 'Content-Type': 'image/svg+xml' }).end(drawing),
)
let application: Application

beforeAll(async () => {
  await new Promise<void>(listening => server.listen(0, '127.0.0.1', listening))
  const elsewhere = `http://127.0.0.1:${(server.address() as AddressInfo).port}/badge`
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
