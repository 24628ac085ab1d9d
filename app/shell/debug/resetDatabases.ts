import { deleteDB, openDB } from 'idb'
import type { AppServices } from '@/services'
import type { Vault } from '@/shared/records'
import { useDocumentStore } from '@/store'

/** What is stored but not yet written to the vault's folder. */
const OWED_WRITES = '_owedWrites'

/**
 * Empties the window's storage and deletes the databases of the vaults: the next start fills them again, from the
 * folder or from the cloud. A vault whose folder has not caught up, or that has none, keeps its database, for nothing
 * else has it all.
 */
export async function resetDatabases({ workers }: Pick<AppServices, 'workers'>): Promise<void> {
  await useDocumentStore().flush()
  localStorage.clear()
  sessionStorage.clear()

  const existing = new Set((await indexedDB.databases()).map(({ name }) => name))
  const vaults = await workers.database.list<Vault>('', 'vaults')
  const elsewhere = vaults.filter(({ id, type, filepath }) => existing.has(id) && (type === 'remote' || filepath))
  await Promise.allSettled(elsewhere.map(({ id }) => resetVault(id)))
}

async function resetVault(id: string): Promise<void> {
  const database = await openDB(id)
  const owesWrites = database.objectStoreNames.contains(OWED_WRITES) && (await database.count(OWED_WRITES)) > 0
  database.close()
  if (!owesWrites) await deleteDB(id)
}
