import { join } from 'node:path'
import type { Browser, Page } from 'puppeteer-core'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { hasTestDesktop } from '../scripts/setup/provideTestDesktop.mjs'
import { eventually } from './harness/eventually'
import { logIn } from './harness/logIn'
import { Phone } from './harness/Phone'
import { passIntegrationsStep } from './harness/passIntegrationsStep'
import { startApplication, type Application } from './harness/startApplication'
import { startBackend, type BackendProcess, type TestAccount } from './harness/startBackend'
import { startWebBrowser } from './harness/startWebBrowser'
import { TestKeyRing } from './harness/TestKeyRing'

vi.setConfig({ testTimeout: 120_000 })

let backend: BackendProcess
let account: TestAccount
let application: Application
let browser: Browser
let web: Page
let keyRing: TestKeyRing
const recoveryFile = () => join(application.folder, 'recovery.json')

beforeAll(async () => {
  ;[backend, browser, keyRing] = await Promise.all([startBackend(), startWebBrowser(), TestKeyRing.open()])
  account = await backend.register()
  const answers = { saveFile: () => Promise.resolve(recoveryFile()) }
  application = await startApplication({ config: { baseUrl: backend.url }, answers })
  web = await browser.newPage()
})
afterAll(() => Promise.all([application.remove(), browser.close(), backend.remove(), keyRing.remove()]))

const click = (page: Page, text: string) => page.locator(`button::-p-text("${text}")`).click()
const sees = (page: Page, text: string) => page.waitForSelector(`::-p-text("${text}")`)
const welcome = 'Welcome to velnor'

async function enter(page: Page, passphrase: string, repeated?: string): Promise<void> {
  await page.locator('[placeholder="Passphrase"]').fill(passphrase)
  if (repeated) await page.locator('[placeholder="Repeat passphrase"]').fill(repeated)
  await page.keyboard.press('Enter')
}

/** Where the caret is in a page already, a notice stands in place of the dialog. */
async function askForPassphrase(page: Page): Promise<void> {
  const asking = await page.waitForSelector('.notice-bar button, [placeholder="Passphrase"]')
  if (await asking!.evaluate(element => element.matches('button'))) await click(page, 'Enter Passphrase')
  await page.waitForSelector('[placeholder="Passphrase"]')
}

async function enable(page: Page, passphrase: string): Promise<void> {
  await page.locator('[aria-label="My account"]').click()
  await click(page, 'Enable Encryption')
  await enter(page, passphrase, passphrase)
  await page.waitForSelector('[placeholder="Passphrase"]', { hidden: true })
  await page.keyboard.press('Escape')
}

const openContext = async () => (await browser.createBrowserContext()).newPage()

async function signUp(page: Page, person: TestAccount, { url } = backend): Promise<void> {
  await page.goto(url)
  await logIn(page, person)
  await page.locator('[aria-label="Vault Name"]').fill('Notes')
  await page.keyboard.press('Enter')
  await sees(page, 'End-to-End Encryption')
}

/** All pages of the account, as the backend has them. */
async function readCloud({ http }: TestAccount): Promise<string> {
  const { data: vaults } = await http.request<{ id: string }[]>('GET', '/api/v1/vaults')
  return JSON.stringify((await http.request('GET', `/api/v1/${vaults?.[0]?.id}/documents`)).data)
}

describe.concurrent('on two devices', () => {
  test.sequential(
    'it is turned on for an account with pages, and the other device asks for the passphrase',
    async () => {
      const { page } = application
      await signUp(web, account)
      await click(web, 'Skip for now')
      await passIntegrationsStep(web)
      await eventually(async () => expect(await readCloud(account)).toContain(welcome))
      await logIn(page, account)
      await sees(page, welcome)
      await web.locator('.ProseMirror p').click()
      await web.keyboard.type('wombat ')

      await page.locator('[aria-label="My account"]').click()
      await click(page, 'Enable Encryption')
      await enter(page, 'correct horse', 'correct house')
      await sees(page, 'The passphrases are not the same.')
      await enter(page, 'correct horse', 'correct horse')
      await page.waitForSelector('[placeholder="Passphrase"]', { hidden: true })
      await click(page, 'Create Recovery Key')
      await sees(page, 'Recovery keys saved')
      await page.keyboard.press('Escape')
      await eventually(async () => expect(await readCloud(account)).not.toContain(welcome))

      await sees(web, 'Your cloud vaults are locked.')
      await web.keyboard.type('quokka ')
      expect(await web.$('[role="dialog"]')).toBeNull()
      await web.locator('[aria-label="My account"]').click()
      await click(web, 'Log Out')
      await sees(web, 'Changes Not Synced')
      await sees(web, 'Enter your passphrase to sync first.')
      await click(web, 'Cancel')
      // The words are kept, so nothing is asked, and the tab goes.
      await new Promise(resolve => setTimeout(resolve, 1000))
      const closed = web
      web = await browser.newPage()
      await closed.close({ runBeforeUnload: true })
      await eventually(() => expect(closed.isClosed()).toBe(true))
      await web.goto(backend.url)
      await enter(web, 'wrong horse')
      await sees(web, 'This is not your passphrase.')
      await enter(web, 'correct horse')
      await web.waitForSelector('[role="dialog"]', { hidden: true })
      for (const each of [web, page]) for (const word of [welcome, 'wombat', 'quokka']) await sees(each, word)
    },
  )

  test.sequential('while the key ring is locked one has to sign in', { skip: !hasTestDesktop() }, async () => {
    await application.quit()
    await keyRing.restart({ isLocked: true })
    await application.start()
    await sees(application.page, 'This computer has no open key ring')
    await click(application.page, 'Continue with Email')
    await application.page.waitForSelector('[placeholder="Email"]')
    expect(await application.page.$eval('[placeholder="Email"]', field => (field as HTMLInputElement).value)).toBe(
      account.email,
    )
  })

  test.sequential(
    'neither asks again after a restart of the computer, and what is typed on one shows on the other',
    { skip: !TestKeyRing.isThere },
    async () => {
      await Promise.all([application.quit(), web.reload()])
      await keyRing.restart()
      await application.start()
      for (const page of [application.page, web]) await sees(page, welcome)
      await web.locator('.ProseMirror p').click()
      await web.keyboard.type('zanzibar')
      await sees(application.page, 'zanzibar')
      expect(await application.page.$('[role="dialog"]')).toBeNull()
      expect(await readCloud(account)).not.toContain('zanzibar')
    },
  )

  test.sequential('a browser reads the dates in its tasks itself, also without the network', async () => {
    await web.keyboard.down('Control')
    await web.keyboard.press('End')
    await web.keyboard.up('Control')
    await web.keyboard.type('\n\n\n[] call Ann tomorrow at 5')
    await web.waitForSelector('.date-decoration::-p-text(tomorrow at 5)')
    await web.setOfflineMode(true)
    await web.keyboard.type('\n\ncall Bo friday')
    await web.waitForSelector('.date-decoration::-p-text(friday)')
    await web.keyboard.press('Enter')
    await web.setOfflineMode(false)
    expect(await readCloud(account)).not.toContain('call Bo')
  })

  test.sequential(
    'the recovery file opens the vault on a new device, and the others ask for the new passphrase',
    async () => {
      const phone = await Phone.open(browser, 'ios', backend.url)
      await logIn(phone.page, account)
      // The first screen comes while somebody types.
      await phone.page.waitForSelector('[placeholder="Passphrase"]')
      await phone.page.keyboard.type('correct horse', { delay: 40 })
      await phone.page.keyboard.press('Enter')
      await phone.tapAll('Pages', 'All Pages')
      await phone.page.locator('::-p-text(Next Steps)').click()
      await phone.page.locator('.ProseMirror p').click()

      const visitor = await openContext()
      await visitor.goto(backend.url)
      await logIn(visitor, account)
      await click(visitor, 'Not now')
      await sees(visitor, 'This vault is locked')
      await click(visitor, 'Enter Passphrase')
      await click(visitor, 'Forgot your passphrase?')
      await (await visitor.waitForSelector('input[type="file"]'))!.uploadFile(recoveryFile())
      await sees(visitor, 'Recovery Key ID')
      await click(visitor, 'Continue')
      await visitor.locator('[aria-label="Set a new passphrase"] [placeholder="Passphrase"]').fill('battery staple')
      await visitor.locator('[placeholder="Repeat passphrase"]').fill('battery staple')
      await click(visitor, 'Set Passphrase')
      await sees(visitor, 'wombat')

      await askForPassphrase(application.page)
      await sees(application.page, 'Your passphrase was changed on another device.')
      await enter(application.page, 'battery staple')
      await application.page.waitForSelector('[role="dialog"]', { hidden: true })

      // The notice stays under the finger.
      await phone.tap('Enter Passphrase')
      await phone.sees('Your passphrase was changed on another device.')
      await phone.page.close()
    },
  )
})

// Beside that. Each has an account of its own, and a backend if it puts back a backup.

test.concurrent('turned on at sign-up, not even the first pages reach the cloud in the clear', async () => {
  const [visitor, person] = [await openContext(), await backend.register()]
  await signUp(visitor, person)
  await visitor.locator('[placeholder="Passphrase"]').fill('correct horse')
  await visitor.keyboard.press('Tab')
  await visitor.keyboard.type('correct horse')
  await visitor.keyboard.press('Enter')
  await click(visitor, 'Continue')
  await visitor.locator('[role="dialog"] button::-p-text(Continue)').click()
  await passIntegrationsStep(visitor)
  await sees(visitor, welcome)
  await eventually(async () => expect(await readCloud(person)).toContain('encryptedData'))
  expect(await readCloud(person)).not.toContain(welcome)
})

test.concurrent(
  'after a backup is put back and encryption enabled once more elsewhere, a device still reads what it has encrypted',
  async ({ onTestFinished }) => {
    const backend = await startBackend()
    onTestFinished(() => backend.remove())
    const person = await backend.register()
    let older = await openContext()
    const newer = await openContext()
    await signUp(older, person, backend)
    await click(older, 'Skip for now')
    await passIntegrationsStep(older)
    await eventually(async () => expect(await readCloud(person)).toContain(welcome))
    await older.waitForSelector('.ProseMirror p')
    const putBack = await backend.backUp()
    await enable(older, 'correct horse')
    await older.locator('.ProseMirror p').click()
    await older.keyboard.type('zanzibar')
    const browsing = older.browserContext()
    await older.close()

    await putBack()
    await newer.goto(backend.url)
    await logIn(newer, person)
    await sees(newer, welcome)
    await enable(newer, 'battery staple')

    older = await browsing.newPage()
    await older.goto(backend.url)
    await askForPassphrase(older)
    await sees(older, 'Encryption was enabled once more on another device.')
    await enter(older, 'correct horse')
    await sees(older, 'This is not the passphrase that you chose there.')
    await enter(older, 'battery staple')
    for (const page of [older, newer]) await sees(page, 'zanzibar')
  },
)

test.concurrent(
  'after a backup from before the account is put back, its owner registers again and unlocks the vaults that are left',
  async ({ onTestFinished }) => {
    const backend = await startBackend()
    onTestFinished(() => backend.remove())
    const putBack = await backend.backUp()
    const [visitor, person] = [await openContext(), await backend.register()]
    await signUp(visitor, person, backend)
    await click(visitor, 'Skip for now')
    await passIntegrationsStep(visitor)
    await sees(visitor, welcome)
    await enable(visitor, 'correct horse')
    await visitor.evaluate(() => localStorage.clear())
    await visitor.reload()
    await click(visitor, 'Not now')

    await putBack()
    await sees(visitor, 'has ended')
    await logIn(visitor, await backend.register(person.email))
    await enter(visitor, 'correct horse')
    await sees(visitor, 'Your Vaults Are on This Device Only')
    await sees(visitor, welcome)
  },
)
