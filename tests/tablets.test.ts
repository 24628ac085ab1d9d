import type { Editor } from '@tiptap/core'
import type { Browser, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { logIn } from './harness/logIn'
import { openFirstWebVault } from './harness/openFirstWebVault'
import { pastePicture } from './harness/pastePicture'
import { startBackend, type BackendProcess } from './harness/startBackend'
import { startWebBrowser } from './harness/startWebBrowser'

vi.setConfig({ testTimeout: 90_000 })
const viewport = { width: 820, height: 1180, isMobile: true, hasTouch: true }
const inAndroid = (system: string) =>
  `Mozilla/5.0 (${system}) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0.0.0 Safari/537.36`

let backend: BackendProcess
let browser: Browser
let page: Page

beforeAll(async () => {
  ;[backend, browser] = await Promise.all([startBackend(), startWebBrowser()])
})
afterAll(() => Promise.all([browser.close(), backend.remove()]))

async function openTablet(userAgent: string): Promise<void> {
  page = await (await browser.createBrowserContext()).newPage()
  page.on('dialog', dialog => void dialog.accept())
  await page.emulate({ userAgent, viewport })
}

async function writePage(writeTitle: () => Promise<unknown>): Promise<void> {
  await page.locator('button::-p-text(Continue)').click()
  await page.locator('[aria-label="Open the sidebar"]').click()
  await page.locator('#sidebar button::-p-text(New Page)').click()
  await page.waitForSelector('textarea:focus')
  await writeTitle()
  await page.keyboard.press('Enter')
  await page.waitForSelector('.ProseMirror-focused')
}

/** The caret stands behind "let a," in code, and the next line has to stay. */
async function breakLineOfCode(actBefore?: () => unknown): Promise<string> {
  await page.$eval('.ProseMirror', element => {
    const { editor } = element as unknown as { editor: Editor }
    editor.chain().setContent('<pre><code>let a, b\nlet c</code></pre>').setTextSelection(7).run()
    // The command `focus` would put the caret back a frame later, perhaps after its step.
    editor.view.focus()
  })
  await actBefore?.()
  await page.keyboard.press('Enter')
  // An Enter that is heard twice comes by then.
  await new Promise(resolve => setTimeout(resolve, 300))
  return page.$eval('.ProseMirror', element => (element as unknown as { editor: Editor }).editor.getText())
}

test.each(['Linux; Android 15; K', 'X11; Linux x86_64'])(
  'on an Android tablet (%s) Enter is heard while a word is composed, and takes no line of code away',
  async system => {
    await openTablet(inAndroid(system))
    await openFirstWebVault(page, backend, await backend.register())
    const session = await page.createCDPSession()
    const compose = (text: string) =>
      session.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
    await writePage(() => compose('Apollo'))

    await page.keyboard.type('[[')
    await page.waitForSelector('[aria-label="Link page"]:focus')
    await compose('Welc')
    await page.waitForSelector('[role="option"] ::-p-text(Welcome to velnor)')
    await page.keyboard.press('Enter')
    await page.waitForSelector('.ProseMirror .inline-document-link ::-p-text(Welcome to velnor)')

    expect(await breakLineOfCode(() => compose('xy'))).toContain('let a,xy\n b\nlet c')
    // Enter comes before the browser has told of the caret's step.
    expect(await breakLineOfCode(() => void page.keyboard.press('ArrowLeft'))).toContain('let a\n, b\nlet c')
  },
)

test('an iPad, whose browser knows no idle moments, has what was written without a network, but not for the next account', async () => {
  await openTablet('Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 Version/18.0 Safari/605.1.15')
  await page.evaluateOnNewDocument(() => {
    for (const name of ['requestIdleCallback', 'cancelIdleCallback', 'scheduler']) Reflect.deleteProperty(window, name)
    Object.defineProperties(navigator, { vendor: { value: 'Apple Computer, Inc.' }, maxTouchPoints: { value: 5 } })
  })
  await openFirstWebVault(page, backend, await backend.register())
  await writePage(() => page.keyboard.type('Apollo'))
  expect(await breakLineOfCode()).toContain('let a,\n b\nlet c')
  expect(await breakLineOfCode(() => page.keyboard.down('Shift'))).toContain('let a,\n b\nlet c')
  await page.keyboard.up('Shift')
  await page.$eval('.ProseMirror', element => {
    const { editor } = element as unknown as { editor: Editor }
    editor.chain().setContent('<p></p>').focus().run()
  })
  await page.keyboard.type('To the moon')
  const isPicture = (url: string) => /\/images\/.*dataStamp/.test(url)
  const loaded = page.waitForResponse(answer => answer.request().method() === 'GET' && isPicture(answer.url()))
  await pastePicture(page)
  const picture = (await loaded).url()
  await page.waitForFunction(async () => Boolean(await caches.match('/')), { polling: 200, timeout: 60_000 })

  await backend.kill()
  await page.reload()
  await page.waitForSelector('.ProseMirror ::-p-text(To the moon)')
  await page.waitForFunction(() => [...document.images].some(({ naturalWidth }) => naturalWidth === 77))

  await page.locator('.ProseMirror ::-p-text(To the moon)').click()
  await page.keyboard.type('and back')
  await page.locator('[aria-label="My account"]').click()
  await page.locator('button::-p-text(Log Out)').click()
  await page.locator('button::-p-text(Log Out Anyway)').click()
  await page.waitForSelector('::-p-text(Continue with Email)')
  await backend.start()
  await logIn(page, await backend.register())
  await page.waitForSelector('[aria-label="Vault Name"]')
  const askCache = (url: string) =>
    fetch(url, { cache: 'only-if-cached', mode: 'same-origin' }).then(
      ({ ok }) => ok,
      () => false,
    )
  await vi.waitFor(async () => expect(await page.evaluate(askCache, picture)).toBe(false), { timeout: 20_000 })
})
