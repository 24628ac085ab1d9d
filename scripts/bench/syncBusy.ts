/*
 * Times letters typed on one device until another shows them, while the first is busy with a large
 * load of pictures. A backend gets one vault with one page, and two browser contexts log in to the
 * same account and open that page. The writer stores one picture, then the rest in the background
 * while the letters are timed. The result counts only if the pictures were still on their way at
 * the end.
 */
import { SyncStatusCode } from '@/shared/constants'
import { exposeServices } from '../../tests/harness/exposeServices'
import { logIn } from '../../tests/harness/logIn'
import { openPage } from '../../tests/harness/openPage'
import { startBackend } from '../../tests/harness/startBackend'
import { startWebBrowser } from '../../tests/harness/startWebBrowser'
import type { Figure } from './Figure'
import { timeLetters } from './yardstick/timeLetters'

/** 200 MB. */
const pictures = { count: 34, bytes: 6_000_000 }
const vaultId = crypto.randomUUID()

/** From the first picture on, while the writer stores and sends the others. */
async function timeLettersBesidePictures(): Promise<number> {
  const [backend, browser] = await Promise.all([startBackend(), startWebBrowser()])
  try {
    const account = await backend.register()
    const create = (path: string, body: object) => account.http.request('POST', `/api/v1/${path}`, { body })
    await create('vaults', { id: vaultId, name: 'Notes', type: 'remote' })
    await create(`${vaultId}/documents`, { id: 'plan', title: 'Plan', content: '<p>Plan: </p>', projectId: null })
    const openDevice = async () => {
      // A context of its own gives each device separate storage and cookies, as if they were two
      // machines.
      const page = await (await browser.createBrowserContext()).newPage()
      await page.goto(backend.url)
      await logIn(page, account)
      await exposeServices(page)
      await openPage(page, 'Plan')
      return page
    }
    const [writer, reader] = [await openDevice(), await openDevice()]

    const storePictures = (first: number, last: number) =>
      writer.evaluate(
        async (vaultId, { bytes, first, last }) => {
          // Made in the page, so the data need not be sent there. Base64 turns three bytes into
          // four characters: 6,000,000 bytes become 8,000,000.
          const data = btoa('x'.repeat(bytes))
          for (let number = first; number <= last; number++) {
            const entity = { id: crypto.randomUUID(), name: `Picture ${number}`, ext: 'png', entityId: 'plan', data }
            const payload = { table: 'images', vaultId, payload: { vaultId, entity } }
            await window.services.serviceRegistry.invoke('database', 'database save', payload as never)
          }
        },
        vaultId,
        { bytes: pictures.bytes, first, last },
      )
    await storePictures(1, 1)
    let areStored = false
    // Not awaited here, since the letters must be typed while this goes on; the flag tells
    // afterwards whether it had ended.
    const storing = storePictures(2, pictures.count).then(() => (areStored = true))
    await writer.locator('.tab-content .ProseMirror p').click()
    const time = await timeLetters(writer, reader)
    const status = await writer.evaluate(
      id => window.services.serviceRegistry.forward('store', 'getters:vault/syncStatus', id),
      vaultId,
    )
    // Both are needed: pictures can all be stored on the writer while the cloud still lacks some,
    // and then the load was still there.
    if (areStored && status === SyncStatusCode.ONLINE) throw new Error('The pictures had arrived before the letters')
    await storing
    return time
  } finally {
    await Promise.all([browser.close(), backend.remove()])
  }
}

export default {
  name: 'sync-edit-busy',
  unit: 'ms',
  runs: 1,
  aim: { atMost: 2000 },
  measure: timeLettersBesidePictures,
} satisfies Figure
