/*
 * Creates the yardstick vault in a temporary folder, opens it in a new application and waits until
 * its pages are loaded. The waiting is exported by itself, for applications that are started again
 * or receive the pages from elsewhere.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { exposeServices } from '../../../tests/harness/exposeServices'
import { openFirstVault } from '../../../tests/harness/openFirstVault'
import { type Application, startApplication } from '../../../tests/harness/startApplication'
import { createYardstickVault, yardstickSize } from './createYardstickVault'

export interface OpenYardstick {
  application: Application
  vault: string
  /** Ends the application and leaves nothing behind. */
  remove(): Promise<void>
}

/** The application with the yardstick vault, when it knows what stands in every page. */
export async function openYardstickVault(baseUrl = ''): Promise<OpenYardstick> {
  const vault = await mkdtemp(join(tmpdir(), 'velnor-yardstick-'))
  await createYardstickVault(vault)
  const application = await startApplication({
    config: { baseUrl },
    answers: { openDirectory: () => Promise.resolve(vault) },
  })
  await openFirstVault(application.page, { hasCloud: baseUrl !== '' })
  await awaitYardstickPages(application)
  return {
    application,
    vault,
    async remove() {
      // The application goes first, so that it no longer uses the folder when that is deleted.
      await application.remove()
      await rm(vault, { recursive: true, force: true })
    },
  }
}

/** Also after another start. */
export async function awaitYardstickPages({ page }: Application): Promise<void> {
  await exposeServices(page)
  await page.waitForFunction(
    size => {
      const pages = window.services.entities.page.list()
      // The count alone is not enough, as pages may be listed before their text is there; daily
      // pages may stay empty.
      return pages.length >= size && pages.every(({ content, found, dailyDoc }) => content || found || dailyDoc)
    },
    { timeout: 120_000, polling: 500 },
    yardstickSize,
  )
}
