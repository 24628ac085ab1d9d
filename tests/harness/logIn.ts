import type { Page } from 'puppeteer-core'

/** From wherever the ways to sign in are shown. */
export async function logIn(page: Page, { email, password }: { email: string; password: string }): Promise<void> {
  await page.locator('::-p-text(Continue with Email)').click()
  await submitEmailForm(page, email, password)
}

export async function submitEmailForm(page: Page, email: string, password: string): Promise<void> {
  await page.locator('[placeholder="Email"]').fill(email)
  await page.locator('[placeholder="Password"]').fill(password)
  await page.keyboard.press('Enter')
}
