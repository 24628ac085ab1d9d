import type { ElementHandle, Page } from 'puppeteer-core'
import { expect, vi } from 'vitest'

const patience = { timeout: 30_000, interval: 100 }

/**
 * A tab of any browser. Firefox holds the test to the page's own policy, which forbids the locators of the driver and
 * its `waitForFunction`: this asks again and again instead.
 */
export class BrowserTab {
  constructor(readonly page: Page) {
    // It asks whether to leave before everything is saved.
    page.on('dialog', dialog => void dialog.accept().catch(() => {}))
  }

  async open(address: string): Promise<void> {
    await this.page.goto(address, { waitUntil: 'domcontentloaded' })
  }

  async reload(): Promise<void> {
    await this.page.reload({ waitUntil: 'domcontentloaded' })
  }

  readonly click = (selector: string): Promise<void> =>
    vi.waitFor(async () => (await this.find(selector)).click(), patience)

  async fill(selector: string, text: string): Promise<void> {
    await this.click(selector)
    await this.page.keyboard.type(text)
  }

  async sees(text: string): Promise<void> {
    const shown = () => this.page.evaluate(() => document.querySelector<HTMLElement>('.ProseMirror')?.innerText)
    await vi.waitFor(async () => expect(await shown()).toContain(text), patience)
  }

  /** The keys go to a field. */
  async untilWriting(): Promise<void> {
    const isWriting = () =>
      this.page.evaluate(() => Boolean(document.activeElement?.closest('[contenteditable], textarea, input')))
    await vi.waitFor(async () => expect(await isWriting()).toBe(true), patience)
  }

  private async find(selector: string): Promise<ElementHandle> {
    const found = await this.page.$(selector)
    if (!found) throw new Error(`There is no ${selector}`)
    return found
  }
}
