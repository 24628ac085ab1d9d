import type { Page } from 'puppeteer-core'
import { logIn } from './logIn'
import type { BackendProcess, TestAccount } from './startBackend'

/** Goes the way of somebody new on the web, to the step where services are connected. */
export async function openFirstWebVault(page: Page, backend: BackendProcess, account: TestAccount): Promise<void> {
  await page.goto(backend.url)
  await logIn(page, account)
  await page.locator('[aria-label="Vault Name"]').fill('Notes')
  await page.keyboard.press('Enter')
  await page.locator('button::-p-text(Skip for now)').click()
}
