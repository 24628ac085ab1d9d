import { afterEach, beforeEach, vi } from 'vitest'
import { TestVault } from '../../host/files/TestVault'
import type { StoredDocument, Vault } from '@/shared/records'
import { FolderApplication } from './FolderApplication'

vi.setConfig({ testTimeout: 20_000 })

/** Each test that takes something from here has a vault in a folder of its own. */
export let disk: TestVault
/** What has opened it last. */
export let application: FolderApplication

beforeEach(() => {
  disk = new TestVault()
})
afterEach(async () => {
  await application.window.kill()
  await disk.close()
})

/** With a new installation, or with a vault as after a restart. */
export async function openFolder(vault?: Vault): Promise<void> {
  application = await FolderApplication.open(disk, vault)
}

export function load(): Promise<unknown> {
  return application.window.ask('database load new vault', { payload: { vaultId: disk.id } })
}

/** With the pages "a", in the folder "F", and "b", which names it. What others do there is watched. */
export async function openTwoPages(): Promise<void> {
  // Of files that have to wait until it is known what others did.
  vi.spyOn(console, 'warn').mockReturnValue()
  disk.put('F/a.md', 'Text of a')
  disk.put('b.md', 'See [[a]]')
  await openFolder()
  await disk.ask['project:listRecursive']({ id: null, filepath: disk.path })
  await load()
}

export async function byTitle(title: string): Promise<StoredDocument | undefined> {
  return (await application.pages()).find(page => page.title === title)
}

/** Looks again whenever the watcher may have told something. */
export function untilTold(look: () => Promise<void>): Promise<void> {
  return vi.waitFor(
    async () => {
      await application.follow()
      await look()
    },
    { timeout: 10_000, interval: 50 },
  )
}
