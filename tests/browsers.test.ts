import { once } from 'node:events'
import { createServer } from 'node:http'
import type { Editor } from '@tiptap/core'
import type { Browser, BrowserContext } from 'puppeteer-core'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { findFirefox } from '../scripts/setup/provideFirefox.mjs'
import { BrowserTab } from './harness/BrowserTab'
import { startBackend, type BackendProcess } from './harness/startBackend'
import { startWebBrowser } from './harness/startWebBrowser'

vi.setConfig({ testTimeout: 90_000 })
const browsers = [
  { name: 'chrome' as const, isMissing: false },
  { name: 'firefox' as const, isMissing: findFirefox() === null },
]

describe.concurrent.each(browsers)('in $name', ({ name, isMissing }) => {
  let backend: BackendProcess
  let browser: Browser
  let context: BrowserContext
  let tab: BrowserTab

  beforeAll(async () => {
    if (isMissing) return
    ;[backend, browser] = await Promise.all([startBackend(), startWebBrowser(name)])
    context = await browser.createBrowserContext()
    tab = new BrowserTab(await context.newPage())
  })
  afterAll(() => (isMissing ? undefined : Promise.all([browser.close(), backend.remove()])))

  const write = async ({ page, click }: BrowserTab, text: string) => {
    await click('.ProseMirror ::-p-text(To the moon)')
    await page.keyboard.press('End')
    await page.keyboard.type(text)
  }

  test.sequential(
    'a first vault is made, and what is written in it is there after a reload',
    { skip: isMissing },
    async () => {
      const { email, password } = await backend.register()
      await tab.open(backend.url)
      await tab.click('button::-p-text(Continue with Email)')
      await tab.fill('[placeholder="Email"]', email)
      await tab.fill('[placeholder="Password"]', password)
      await tab.page.keyboard.press('Enter')
      await tab.fill('[aria-label="Vault Name"]', 'Notes')
      await tab.page.keyboard.press('Enter')
      await tab.click('button::-p-text(Skip for now)')
      await tab.click('button::-p-text(Continue)')
      await tab.click('#sidebar button::-p-text(New Page)')
      await tab.untilWriting()
      await tab.page.keyboard.type('Apollo\nTo the moon')
      await tab.reload()
      await tab.sees('To the moon')
    },
  )

  test.sequential('two tabs show each other what is written', { skip: isMissing }, async () => {
    const other = new BrowserTab(await context.newPage())
    await other.open(backend.url)
    await other.click('#sidebar ::-p-text(Apollo)')
    await write(other, ' and back')
    await tab.sees('To the moon and back')
    // One of them syncs for both.
    await other.page.hover('.header-sync-status')
    const shown = () => other.page.evaluate(() => document.body.innerText)
    await vi.waitFor(async () => expect(await shown()).toContain('Connected. All changes synced.'), 30_000)
    await other.page.close()
    await tab.page.bringToFront()
  })

  test.sequential("the browser's own way back leads to the page before", { skip: isMissing }, async () => {
    await tab.click('#sidebar ::-p-text(My Day)')
    await tab.sees('This is the page of today')
    await tab.page.evaluate(() => history.back())
    await tab.sees('To the moon')
  })

  test.sequential('a new version leaves the files of the former one to open tabs', { skip: isMissing }, async () => {
    const former = '/assets/former.js'
    const isKept = (path: string) => tab.page.evaluate(async file => Boolean(await caches.match(file)), path)
    const untilKept = (path: string, kept = true) =>
      vi.waitFor(async () => expect(await isKept(path)).toBe(kept), { timeout: 60_000 })
    await untilKept('/')
    const added = await tab.page.evaluate(async file => {
      const files = (await (await fetch('/offline-files.json')).json()) as string[]
      const cache = await caches.open('velnor-offline')
      await Promise.all([cache.delete(files[0]!), cache.put(file, new Response())])
      return files[0]!
    }, former)

    await tab.reload()
    await untilKept(added)
    await new Promise(resolve => setTimeout(resolve, 500))
    expect(await isKept(former)).toBe(true)
    await tab.reload()
    await untilKept(former, false)
  })

  test.sequential('what is written without a network is there when it is back', { skip: isMissing }, async () => {
    await backend.kill()
    await write(tab, ', offline')
    await backend.start()
    await tab.reload()
    await tab.sees('and back, offline')
  })

  test.sequential('what the browser throws away under an open page is stored again', { skip: isMissing }, async () => {
    await backend.kill()
    await tab.page.evaluate(async () => {
      const names = (await indexedDB.databases()).map(({ name }) => name!)
      for (const name of names) if (name !== 'velnor-unsaved-edits') indexedDB.deleteDatabase(name)
    })
    await write(tab, ', and kept')
    await new Promise(resolve => setTimeout(resolve, 5000))
    await backend.start()
    await tab.reload()
    await tab.sees('offline, and kept')
  })

  test.sequential('a picture of a cloud vault is copied whole', { skip: isMissing }, async () => {
    const { page } = tab
    await page.evaluate(() => {
      const { editor } = document.querySelector('.ProseMirror') as unknown as { editor: Editor }
      editor.commands.insertContent(`<img src="${document.createElement('canvas').toDataURL()}">`)
      document.addEventListener('copy', ({ clipboardData }) => {
        document.body.dataset.copied = clipboardData!.getData('text/html')
      })
    })
    await vi.waitFor(async () => expect(await page.$('.ProseMirror img[src^="blob:"]')).not.toBeNull(), 30_000)
    await page.evaluate(() => {
      const { editor } = document.querySelector('.ProseMirror') as unknown as { editor: Editor }
      editor.chain().focus().selectAll().run()
    })
    await page.keyboard.down('Control')
    await page.keyboard.press('c')
    await page.keyboard.up('Control')
    await page.waitForFunction(() => document.body.dataset.copied?.includes('src="data:image/png;base64,'))
  })

  test.sequential('a photo that the browser cannot show says so, and is downloaded', { skip: isMissing }, async () => {
    const { page } = tab
    await page.evaluate(() => {
      const { editor } = document.querySelector('.ProseMirror') as unknown as { editor: Editor }
      const photo = new File(['of an iPhone'], 'IMG_1.heic', { type: 'image/heic' })
      editor.chain().focus('end').uploadImage([photo]).run()
      HTMLAnchorElement.prototype.click = function () {
        document.body.dataset.saved = this.download
      }
    })
    await tab.sees('can’t be shown by this browser')
    await tab.click('.missing [aria-label="Download image"]')
    await vi.waitFor(async () => {
      expect(await page.evaluate(() => document.body.dataset.saved)).toBe('IMG_1.heic')
    }, 10_000)
  })

  test.sequential('what a proxy refuses for a moment keeps nobody out for good', { skip: isMissing }, async () => {
    await backend.kill()
    const proxy = createServer((_request, response) => response.writeHead(410).end('Gone'))
    await once(proxy.listen(Number(new URL(backend.url).port), '127.0.0.1'), 'listening')
    const refused = new BrowserTab(await context.newPage())
    await refused.open(backend.url)
    expect(await refused.page.evaluate(() => document.body.innerText)).toBe('Gone')
    await refused.page.close()
    // By now the open tab has asked too.
    await new Promise(resolve => setTimeout(resolve, 6000))
    proxy.closeAllConnections()
    await once(proxy.close(), 'close')
    await backend.start()

    const other = new BrowserTab(await context.newPage())
    await other.open(backend.url)
    await other.click('#sidebar ::-p-text(Apollo)')
    await write(other, ' at last')
    await tab.sees('at last')
    await other.page.close()
    await tab.page.bringToFront()
  })
})
