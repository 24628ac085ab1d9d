import type { Page } from 'puppeteer-core'
import { passIntegrationsStep } from './passIntegrationsStep'

/** Goes the way of a first start: the folder that the test's answers name becomes the vault. */
export async function openFirstVault(page: Page, { hasCloud = false } = {}): Promise<void> {
  await page.locator('::-p-text(Get Started)').click()
  await page.locator('::-p-text(Open Existing Vault)').click()
  if (hasCloud) {
    await page.locator('::-p-text(Use without cloud)').click()
    await passIntegrationsStep(page)
  }
  await page.waitForSelector('.tabs-content')
}
