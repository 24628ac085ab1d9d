import type { KeyInput, Page } from 'puppeteer-core'

/** As on a keyboard: the last key is pressed while the others are held. */
export async function pressTogether(page: Page, ...keys: KeyInput[]): Promise<void> {
  for (const key of keys) await page.keyboard.down(key)
  for (const key of keys.toReversed()) await page.keyboard.up(key)
}
