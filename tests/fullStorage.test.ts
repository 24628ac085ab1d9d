import type { Browser, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openFirstWebVault } from './harness/openFirstWebVault'
import { startBackend, type BackendProcess, type TestAccount } from './harness/startBackend'
import { startWebBrowser } from './harness/startWebBrowser'

vi.setConfig({ testTimeout: 90_000 })

let backend: BackendProcess
let browser: Browser
let account: TestAccount
let page: Page

beforeAll(async () => {
  ;[backend, browser] = await Promise.all([startBackend(), startWebBrowser()])
  page = await browser.newPage()
  account = await backend.register()
  await openFirstWebVault(page, backend, account)
  await page.locator('button::-p-text(Continue)').click()
}, 60_000)
afterAll(() => Promise.all([browser.close(), backend.remove()]))

/** What a browser does when the disk is full: nothing more is stored, neither by the window nor by its workers. */
async function setRoom(hasRoom: boolean): Promise<void> {
  const change = (isFree: boolean) => {
    const store = IDBObjectStore.prototype as IDBObjectStore & { former?: IDBObjectStore['put'] }
    store.former ??= store.put
    store.put = isFree
      ? store.former
      : () => {
          throw new DOMException('No room', 'QuotaExceededError')
        }
  }
  await Promise.all([page, ...page.workers()].map(place => place.evaluate(change, hasRoom)))
}

async function isInCloud(words: string): Promise<boolean> {
  const [vault] = (await account.http.request<{ id: string }[]>('GET', '/api/v1/vaults')).data!
  const { data } = await account.http.request('GET', `/api/v1/${vault!.id}/documents`)
  return JSON.stringify(data).includes(words)
}

test('while the storage of a browser is full it says so, the cloud gets all words, and they are saved when there is room', async () => {
  await page.locator('#sidebar button::-p-text(New Page)').click()
  await page.waitForFunction(() => document.activeElement?.closest('[contenteditable], textarea, input'))
  await page.keyboard.type('Apollo\nTo the moon')
  await setRoom(false)
  await page.keyboard.type(' and back')
  await page.waitForSelector('.notice-bar ::-p-text(Your changes cannot be saved)')
  await new Promise(resolve => setTimeout(resolve, 7000))
  expect(await page.$('.notice-bar ::-p-text(Your changes cannot be saved)')).toBeTruthy()
  await page.hover('.header-sync-status')
  await page.waitForSelector('::-p-text(The cloud has them)')
  await page.keyboard.type(' again')
  await vi.waitUntil(() => isInCloud('To the moon and back again'), 10_000)

  const asked = new Promise<string>(resolve =>
    page.once('dialog', dialog => (resolve(dialog.type()), dialog.dismiss())),
  )
  void page.reload().catch(() => {})
  expect(await asked).toBe('beforeunload')

  await setRoom(true)
  await page.waitForSelector('.notice-bar ::-p-text(Your changes cannot be saved)', { hidden: true })
  page.on('dialog', dialog => void dialog.accept())
  await page.reload()
  await page.waitForSelector('.ProseMirror ::-p-text(To the moon and back again)')
})
