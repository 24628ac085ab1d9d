/*
 * Measures the first synchronisation of the whole yardstick vault between two devices, and how
 * long a typed letter then takes from one to the other. Each pass has a backend, an account and
 * two applications of its own: one uploads, then the other signs in and downloads. The single run
 * makes a plain pass, which also times the letters, and then an encrypted one, whose time is held
 * against the plain one.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { SyncStatusCode } from '@/shared/constants'
import type { EncryptionService } from '@/encryption/EncryptionService'
import { exposeServices } from '../../tests/harness/exposeServices'
import { type Application, startApplication } from '../../tests/harness/startApplication'
import { type BackendProcess, startBackend, type TestAccount } from '../../tests/harness/startBackend'
import { figuresOfOneRun } from './yardstick/figuresOfOneRun'
import { awaitYardstickPages, openYardstickVault } from './yardstick/openYardstickVault'
import { timeLetters } from './yardstick/timeLetters'
import { timeOpeningPage } from './yardstick/timeOpening'

const passphrase = 'a passphrase for the bench'
const editedPage = 5432

/**
 * The login itself happens in the bench's process; the page only receives the resulting data and
 * sets up its database for that user.
 */
async function signIn(page: Page, backend: BackendProcess, { email, password }: TestAccount): Promise<void> {
  await exposeServices(page)
  const { data } = await backend.auth.login(email, password)
  await page.evaluate(
    payload => window.services.serviceRegistry.invoke('database', 'database initialize user', { payload }),
    { ...data! },
  )
}

/** From turning the open vault into a cloud vault until the cloud has all of it. */
async function upload(page: Page): Promise<number> {
  const startedAt = Date.now()
  const vaultId = await page.evaluate(async () => {
    const { vault } = window.services.entities
    const { id } = vault.list()[0]!
    await vault.saveToStore({ id, type: 'remote' })
    await vault.turnOnCloudSync(id)
    return id
  })
  const readStatus = (id: string) => window.services.serviceRegistry.forward('store', 'getters:vault/syncStatus', id)
  // Asked every 100 ms, so the result may be late by about that much.
  while ((await page.evaluate(readStatus, vaultId)) !== SyncStatusCode.ONLINE) await wait(100)
  return Date.now() - startedAt
}

/** From the sign-in of a new device until it lists every page with its text. */
async function download(device: Application, backend: BackendProcess, account: TestAccount, isEncrypted: boolean) {
  // The clock starts before the login, so that the login and the typing of the passphrase count as
  // well.
  const startedAt = Date.now()
  await signIn(device.page, backend, account)
  if (isEncrypted) {
    await device.page.locator('[placeholder="Passphrase"]').fill(passphrase)
    await device.page.keyboard.press('Enter')
  }
  await awaitYardstickPages(device)
  return Date.now() - startedAt
}

async function timeLettersOfPage(writer: Page, reader: Page): Promise<number> {
  for (const page of [writer, reader]) await timeOpeningPage(page, editedPage)
  // The click puts the cursor into a heading, where the letters will be typed.
  await writer.locator('.tab-content .ProseMirror h2').click()
  return timeLetters(writer, reader)
}

async function syncYardstick(isEncrypted: boolean): Promise<{ first: number; edit: number }> {
  const backend = await startBackend()
  // Filled as things start and emptied backwards, so that the applications are gone before the
  // backend they talk to.
  const parts: { remove(): Promise<void> }[] = [backend]
  try {
    const account = await backend.register()
    const yardstick = await openYardstickVault(backend.url)
    const device = await startApplication({ config: { baseUrl: backend.url } })
    parts.push(yardstick, device)
    const { page } = yardstick.application
    await signIn(page, backend, account)
    // Encryption comes before the upload, and the second device must enter the same passphrase in
    // `download`.
    if (isEncrypted) {
      await page.evaluate(text => (window.services.encryption as EncryptionService).enableEncryption(text), passphrase)
    }
    const up = await upload(page)
    const down = await download(device, backend, account, isEncrypted)
    // The encrypted pass times no letters; its `edit` is NaN, and `measure` does not read it.
    return { first: up + down, edit: isEncrypted ? NaN : await timeLettersOfPage(page, device.page) }
  } finally {
    for (const part of parts.reverse()) await part.remove()
  }
}

export default figuresOfOneRun(
  [
    { name: 'sync-first', unit: 'ms', aim: { atMost: 30_000 } },
    { name: 'sync-edit', unit: 'ms', aim: { atMost: 1000 } },
    // Its floor is the same without encryption.
    { name: 'sync-sealed', unit: 'ms', aim: { timesFloor: 1.5 } },
  ],
  {
    runs: 1,
    async measure() {
      const plain = await syncYardstick(false)
      const sealed = await syncYardstick(true)
      // The plain time is the floor for `sync-sealed`: with 20 seconds plain, the aim of 1.5
      // allows 30 seconds encrypted.
      return { 'sync-first': plain.first, 'sync-edit': plain.edit, 'sync-sealed': sealed.first, floor: plain.first }
    },
  },
)
