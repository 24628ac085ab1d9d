import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import type { Browser, KeyInput, Page } from 'puppeteer-core'
import { createServer, type ViteDevServer } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { colorTable } from '@/shared/constants'
import { startWebBrowser } from './harness/startWebBrowser'

/** Focus, stacking and edges exist only in a real browser. */
const root = fileURLToPath(new URL('..', import.meta.url))
let server: ViteDevServer
let browser: Browser
let page: Page

beforeAll(async () => {
  server = await createServer({
    configFile: false,
    root,
    cacheDir: join(root, '.cache/gallery'),
    logLevel: 'error',
    plugins: [vue()],
    resolve: { alias: { '@': join(root, 'app') } },
    server: { port: 0, hmr: false, watch: null },
  })
  await server.listen()
  browser = await startWebBrowser()
  page = await browser.newPage()
  await page.setViewport({ width: 900, height: 700 })
  await page.goto(`${server.resolvedUrls!.local[0]}gallery.html`)
  await page.waitForSelector('.gallery')
}, 60_000)

afterAll(async () => {
  await browser?.close()
  await server?.close()
})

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
  expect(await opened()).toEqual({ layers: ['dialog'], focus: 'Cancel' })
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
  await page.keyboard.press('Escape')
  await expect.poll(opened, { timeout: 5000 }).toMatchObject({ layers: [] })
})

test('suggestions are chosen by the keys of the field above them', async () => {
  const field = await page.waitForSelector('[aria-label="Suggested label"]')
  async function type(text: string, ...keys: KeyInput[]): Promise<string> {
    await field!.click({ count: 3 })
    await page.keyboard.type(text)
    for (const key of keys) await page.keyboard.press(key)
    return field!.evaluate(input => (input as HTMLInputElement).value)
  }
  expect(await type('h', 'ArrowUp', 'Enter')).toBe('health')
  expect(await type('h', 'ArrowDown', 'ArrowDown', 'Enter')).toBe('house')
  expect(await type('hx', 'ArrowDown', 'Enter')).toBe('hx')
})

test("a dialog's page is published, made private and taken out by its menu", async () => {
  const choose = async (row: string) => {
    await button('Plans for June').click()
    const rows = await page.$$eval('[role="dialog"] [role="menuitem"]', found => found.map(e => e.textContent.trim()))
    await page.locator(`[role="dialog"] [role="menuitem"]::-p-text(${row})`).click()
    return rows
  }
  await button('Modal with a page').click()
  expect(await choose('Publish')).toEqual(['Publish', 'Open', 'Clear'])
  expect(await choose('Unpublish')).toEqual(['Unpublish', 'Open', 'Clear'])
  await choose('Clear')
  await page.waitForSelector('[role="dialog"] ::-p-text(No page)')
  await page.keyboard.press('Escape')
  await expect.poll(opened, { timeout: 5000 }).toMatchObject({ layers: [] })
})

test('a context menu stays inside the window at every corner', async () => {
  const corners = [2, 898].flatMap(x => [2, 698].map(y => [x, y] as const))
  for (const [x, y] of corners) {
    await page.mouse.click(x, y, { button: 'right' })
    expect(await opened()).toMatchObject({ layers: ['menu'] })
    const isInside = await page.$eval('.context-menu-container [role="menu"]', menu => {
      const { left, top, right, bottom } = menu.getBoundingClientRect()
      return left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight
    })
    expect(isInside).toBe(true)
    await page.keyboard.press('Escape')
  }
})

test('texts are readable on every ground, in both themes and with every accent colour', async () => {
  const accents = Object.values(colorTable).map(({ DARK, LIGHT }) => ({ dark: DARK.COLOR, light: LIGHT.COLOR }))
  expect(await page.evaluate(findFaintTexts, accents)).toEqual([])
})

/** Runs in the page. Pairs whose contrast is below 4.5, the least that WCAG AA allows. */
function findFaintTexts(accents: Record<'dark' | 'light', string>[]): string[] {
  const context = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!
  const probe = document.body.appendChild(document.createElement('i'))
  const luminance = (name: string): number => {
    probe.style.color = `var(--${name})`
    context.fillStyle = getComputedStyle(probe).color
    context.fillRect(0, 0, 1, 1)
    const [red = 0, green = 0, blue = 0] = [...context.getImageData(0, 0, 1, 1).data].map(value => {
      const part = value / 255
      return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
    })
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue
  }
  const isFaint = (text: string, ground: string) => {
    const [dark = 0, light = 0] = [luminance(text), luminance(ground)].sort((a, b) => a - b)
    return (light + 0.05) / (dark + 0.05) < 4.5
  }

  const texts = ['text', 'text-secondary', 'text-muted', 'danger', 'warning', 'success', 'info'].map(n => `color-${n}`)
  const grounds = ['window', 'surface', 'raised', 'field'].map(name => `color-${name}`)
  const pairs = [...texts, 'accent-text-color'].flatMap(text => grounds.map(ground => [text, ground] as const))
  return (['dark', 'light'] as const).flatMap(theme => {
    document.documentElement.className = `theme-${theme}`
    return accents.flatMap(accent => {
      document.documentElement.style.setProperty('--accent-color', accent[theme])
      const faint = [...pairs, ['on-accent-color', 'accent-color'] as const].filter(pair => isFaint(...pair))
      return faint.map(([text, ground]) => `${theme}: ${text} on ${ground} with ${accent[theme]}`)
    })
  })
}
