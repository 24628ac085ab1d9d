import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { BrowserPage } from '../host/shell/chromium/BrowserPage'
import { ChromiumBrowser } from '../host/shell/chromium/ChromiumBrowser'
import { findBrowser } from '../host/shell/chromium/findBrowser'
import { LoginWindow } from '../host/shell/chromium/LoginWindow'
import { quietDiskWarning } from '../host/shell/chromium/quietDiskWarning'
import { closeForeignWindows } from '../host/shell/native/x11/closeForeignWindows'
import { keepKeysDuring } from '../host/shell/native/x11/keepKeysDuring'
import { XDisplay } from '../host/shell/native/x11/XDisplay'
import { hasTestDesktop } from '../scripts/setup/provideTestDesktop.mjs'
import { eventually } from './harness/eventually'
import { TestDesktop } from './harness/TestDesktop'

vi.mock('node:fs/promises', async original => ({
  ...(await original<object>()),
  statfs: () => ({ bavail: 1, bsize: 4096 }),
}))

test.skipIf(!hasTestDesktop())(
  'on a nearly full disk the browser warns ahead of time, once, and what is typed meanwhile stays in the page',
  async () => {
    const desktop = await TestDesktop.start()
    vi.stubEnv('DISPLAY', desktop.environment['DISPLAY'])
    const folder = mkdtempSync(join(tmpdir(), 'velnor-disk-'))
    const browser = new ChromiumBrowser({ program: findBrowser()!, folder, headless: false, port: 0 }, () => {})
    onTestFinished(async () => {
      await browser.quit()
      vi.unstubAllEnvs()
      desktop.end()
      rmSync(folder, { recursive: true, force: true })
    })

    let page!: BrowserPage
    const wanted = { page: 'data:text/html,<input autofocus>', bounds: { width: 800, height: 600 } }
    await browser.openWindow(wanted.page, wanted, (opened, placement) => {
      page = opened
      const requests = { answer: () => Promise.reject(new Error()) }
      return new LoginWindow(page, placement, { bridge: '', trustedOrigins: [], requests })
    })
    closeForeignWindows(await XDisplay.connect(), browser.pid!, () => false)
    await eventually(async () => expect(await page.evaluate('document.hasFocus()')).toBe(true))
    await page.evaluate(`globalThis.blurs = 0; addEventListener('blur', () => blurs++)`)

    const warn = () =>
      quietDiskWarning(browser, folder, async flash => {
        await keepKeysDuring(await XDisplay.connect(), async () => {
          await desktop.xdotool('type', 'Trip')
          await flash()
        })
      })
    await warn()
    const blurs = await page.evaluate('blurs')
    expect(blurs).toBeGreaterThan(0)
    await warn()
    expect(await page.evaluate('blurs')).toBe(blurs)
    await eventually(async () => expect(await page.evaluate(`document.querySelector('input').value`)).toBe('TripTrip'))
  },
)
