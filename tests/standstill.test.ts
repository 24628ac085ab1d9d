import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { test } from 'vitest'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { openFirstWebVault } from './harness/openFirstWebVault'
import { openPage } from './harness/openPage'
import { startApplication } from './harness/startApplication'
import { startBackend } from './harness/startBackend'
import { startWebBrowser } from './harness/startWebBrowser'

/** As soon as a page shows the word. */
function standStillAt(page: Page, word: string): Promise<void> {
  return page.evaluate(word => {
    const look = () => {
      while (document.querySelector('.tab-group.active .ProseMirror')?.textContent?.includes(word));
    }
    new MutationObserver(look).observe(document.body, { childList: true, subtree: true, characterData: true })
  }, word)
}

// Both wait most of their time.
test.concurrent(
  'a page with which the window had to be ended is not drawn again unasked',
  async ({ onTestFinished }) => {
    const application = await startApplication({ files: { 'Plan.md': 'words' } })
    onTestFinished(() => application.remove())
    await openFirstVault(application.page)
    await exposeServices(application.page)
    await standStillAt(application.page, 'words')
    openPage(application.page, 'Plan').catch(() => {})
    await wait(12_000)
    await application.kill()
    await application.start()

    const { page } = application
    await page.locator('button ::-p-text(Show this page)').click()
    await page.waitForSelector('.ProseMirror ::-p-text(words)')
  },
  60_000,
)

test.concurrent(
  'in a browser it is the same',
  async ({ onTestFinished }) => {
    const backend = await startBackend()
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
    const body = { id: crypto.randomUUID(), title: 'Long', content: '<p>words</p>', projectId: null }
    await account.http.request('POST', `/api/v1/${vault!.id}/documents`, { body })
    await tab.waitForSelector('#sidebar ::-p-text(Long)')
    await standStillAt(tab, 'words')
    tab.click('#sidebar ::-p-text(Long)').catch(() => {})
    await wait(12_000)
    const next = await tab.browserContext().newPage()
    await next.goto(backend.url)
    await next.locator('button ::-p-text(Show this page)').click()
    await next.waitForSelector('.ProseMirror ::-p-text(words)')
  },
  180_000,
)
