import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import vue from '@vitejs/plugin-vue'
import puppeteer, { type Browser, type Page } from 'puppeteer-core'
import { createServer, type ViteDevServer } from 'vite'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { findBrowser } from '../../../host/shell/chromium/findBrowser'

/** Focus, stacking and edges exist only in a real browser. */
const root = new URL('../../..', import.meta.url).pathname
let folder: string
let server: ViteDevServer
let browser: Browser
let page: Page

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'velnor-gallery-'))
  server = await createServer({
    configFile: false,
    root,
    cacheDir: join(folder, 'cache'),
    logLevel: 'error',
    plugins: [vue()],
    resolve: { alias: { '@': join(root, 'app') } },
    server: { port: 0, hmr: false, watch: null },
  })
  await server.listen()
  browser = await puppeteer.launch({
    executablePath: findBrowser() ?? undefined,
    userDataDir: join(folder, 'profile'),
    args: ['--no-sandbox', '--no-first-run', '--disable-background-networking', '--disable-component-update'],
  })
  page = await browser.newPage()
  await page.setViewport({ width: 900, height: 700 })
}, 60_000)

afterAll(async () => {
  await browser?.close()
  await server?.close()
  await rm(folder, { recursive: true, force: true })
})

beforeEach(async () => {
  await page.goto(`${server.resolvedUrls!.local[0]}gallery.html`, { waitUntil: 'networkidle0' })
}, 60_000)

const button = (text: string) => page.locator(`::-p-xpath(//button[normalize-space()="${text}"])`)

/** What is open, in the order of the layers, and where the focus is, once all has come to rest. */
function opened(): Promise<{ layers: string[]; focus: string }> {
  return page.evaluate(async () => {
    await new Promise(resolve => setTimeout(resolve, 150))
    const layers = [...document.querySelectorAll<HTMLElement>('[role="menu"], [role="listbox"], [role="dialog"]')]
      .map(element => ({ element, layer: element.closest<HTMLElement>('[style*="z-index"]') }))
      .filter(({ layer }) => layer)
      .sort((a, b) => Number(a.layer!.style.zIndex) - Number(b.layer!.style.zIndex))
    const focused = document.activeElement!
    return {
      layers: layers.map(({ element }) => element.role!),
      focus: focused.role === 'menu' || focused.role === 'dialog' ? focused.role : focused.textContent.trim(),
    }
  })
}

test('Escape closes one layer at a time and gives the focus back to what opened it', async () => {
  await button('Context menu').click({ button: 'right' })
  expect(await opened()).toEqual({ layers: ['menu'], focus: 'menu' })

  await page.keyboard.type('s')
  await page.keyboard.type('s')
  await page.keyboard.press('Enter')
  expect(await opened()).toEqual({ layers: ['menu', 'listbox'], focus: 'Status' })
  await page.keyboard.press('Escape')
  expect(await opened()).toEqual({ layers: ['menu'], focus: 'Status' })

  await page.keyboard.type('d')
  await page.keyboard.press('Enter')
  expect(await opened()).toEqual({ layers: ['dialog'], focus: 'dialog' })
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  expect(await opened()).toMatchObject({ layers: ['dialog', 'listbox'] })
  await page.keyboard.press('Escape')
  expect(await opened()).toEqual({ layers: ['dialog'], focus: 'Inbox' })
  await page.keyboard.press('Escape')
  expect(await opened()).toEqual({ layers: [], focus: 'Context menu' })
})

test('a press beside a menu closes it and nothing else happens', async () => {
  const modalButton = await button('Modal').waitHandle()
  await modalButton.scrollIntoView()
  const place = await modalButton.boundingBox()
  const pressModalButton = (kind: 'left' | 'right') => page.mouse.click(place!.x + 5, place!.y + 5, { button: kind })

  await button('Context menu').click({ button: 'right' })
  await pressModalButton('right')
  expect(await opened()).toMatchObject({ layers: [] })
  await button('Dropdown').click()
  await pressModalButton('left')
  expect(await opened()).toMatchObject({ layers: [] })
  await pressModalButton('left')
  expect(await opened()).toMatchObject({ layers: ['dialog'] })
})

test.each([
  [2, 2],
  [898, 2],
  [2, 698],
  [898, 698],
])('a context menu at %i, %i stays inside the window', async (x, y) => {
  await page.mouse.click(x, y, { button: 'right' })
  expect(await opened()).toMatchObject({ layers: ['menu'] })
  const box = await (await page.$('.context-menu-container [role="menu"]'))!.boundingBox()
  expect(box!.x).toBeGreaterThanOrEqual(0)
  expect(box!.y).toBeGreaterThanOrEqual(0)
  expect(box!.x + box!.width).toBeLessThanOrEqual(900)
  expect(box!.y + box!.height).toBeLessThanOrEqual(700)
})
