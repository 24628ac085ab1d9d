/*
 * Gives each caller an application on its own copy of a profile that already holds the yardstick
 * vault. The slow import happens on the first call, and its promise is kept for later ones in the
 * same process. The imported folders stay until the process exits.
 */
import { rmSync } from 'node:fs'
import { cp, mkdtemp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Application, startApplication } from '../../../tests/harness/startApplication'
import { yardstickSize } from './createYardstickVault'
import { awaitYardstickPages, openYardstickVault } from './openYardstickVault'

let importedProfile: Promise<string> | undefined

/** For figures that change no page: the vault is imported once, and each of them starts with a copy of that profile. */
export async function reopenYardstickVault(): Promise<Application> {
  const profile = await mkdtemp(join(tmpdir(), 'velnor-profile-'))
  await cp(await (importedProfile ??= importVault()), profile, { recursive: true })
  const application = await startApplication({ profile })
  await awaitYardstickPages(application)
  return application
}

async function importVault(): Promise<string> {
  const { application, vault } = await openYardstickVault()
  // Exit handlers cannot wait for promises, hence the synchronous removal.
  process.once('exit', () => {
    for (const folder of [vault, application.folder, application.profile]) {
      rmSync(folder, { recursive: true, force: true })
    }
  })
  try {
    // The window shows pages before they are stored.
    await application.page.waitForFunction(
      async size => {
        const { workers, entities } = window.services
        const ids = await workers.database.request('database list ids', 'documents', entities.vault.active!.id)
        return (ids as string[]).length >= size
      },
      { timeout: 120_000, polling: 1000 },
      yardstickSize,
    )
  } finally {
    // The application must have quit before its profile is copied, or files could change during
    // the copying.
    await application.quit()
  }
  return application.profile
}
