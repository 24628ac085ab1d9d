import { deleteDB, openDB } from 'idb'
import type { AppServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'
import type { Vault } from '@/shared/records'
import { useDocumentStore } from '@/store'

/** The table of the database that notes which files are still to be written. */
const OWED_WRITES = '_owedWrites'
const FOLDER_STATE = '_folderState'

/**
 * Empties the window's storage and the databases of cloud vaults, which the next start fills again. The pages of a vault
 * on this device are read again from its folder. Their records stay, since no file holds all of a page: its title can have
 * signs that no file name has, and a clipped page knows where it came from.
 */
export async function resetDatabases({ workers }: Pick<AppServices, 'workers'>): Promise<void> {
  await useDocumentStore().flush()
  localStorage.clear()
  sessionStorage.clear()

  // Notes which file belongs to which page. So the pages find their files again when they come back from the cloud,
  // even if somebody renames them meanwhile.
  await workers.database.invoke(DatabaseOperation.NOTE_OWNERS, {})
  const existing = new Set((await indexedDB.databases()).map(({ name }) => name))
  const vaults = await workers.database.list<Vault>('', 'vaults')
  await Promise.allSettled(vaults.filter(({ id }) => existing.has(id)).map(resetVault))
}

async function resetVault({ id, type }: Vault): Promise<void> {
  const database = await openDB(id)
  const owesWrites = database.objectStoreNames.contains(OWED_WRITES) && (await database.count(OWED_WRITES)) > 0
  // This makes the next start compare the whole folder, as if that had never been done.
  if (type === 'local') await database.put(FOLDER_STATE, { id: 'comparison', changedAt: -1 })
  database.close()
  if (type === 'remote' && !owesWrites) await deleteDB(id)
}
