import type { Page } from 'puppeteer-core'

/** The last of the first steps where there is a cloud, without connecting anything. */
export async function passIntegrationsStep(page: Page): Promise<void> {
  await page.waitForSelector('::-p-text(Connect apps to your knowledge base.)')
  await page.locator('button::-p-text(Continue)').click()
}
