import { deleteDB, openDB, type IDBPDatabase } from 'idb'
import type { AppServices } from '@/services'
import type { Vault } from '@/shared/records'
import { useDocumentStore, useVaultStore } from '@/store'

/** What is stored but not yet written to the vault's folder. */
const OWED_WRITES = '_owedWrites'
/** The ids that pages will have when their files are read. */
const PROMISED_IDS = '_promisedIds'

/**
 * Empties the window's storage and the databases of the vaults: the next start fills them again, from the folder or from
 * the cloud. What is nowhere else stays: events, versions and views of a vault on this device, and all of a vault whose
 * folder is away, has not caught up, or was never chosen.
 */
export async function resetDatabases({ workers }: Pick<AppServices, 'workers'>): Promise<void> {
  await useDocumentStore().flush()
  localStorage.clear()
  sessionStorage.clear()

  const existing = new Set((await indexedDB.databases()).map(({ name }) => name))
  const vaults = await workers.database.list<Vault>('', 'vaults')
  await Promise.allSettled(vaults.filter(({ id }) => existing.has(id)).map(resetVault))
}

async function resetVault({ id, type, filepath }: Vault): Promise<void> {
  const database = await openDB(id)
  const owesWrites = database.objectStoreNames.contains(OWED_WRITES) && (await database.count(OWED_WRITES)) > 0
  const isInFolder = filepath && !useVaultStore().vaultStatus(id)?.isFolderAway
  if (type === 'local' && isInFolder && !owesWrites) await forgetPages(database)
  database.close()
  if (type === 'remote' && !owesWrites) await deleteDB(id)
}

/** By their ids the versions of the pages will find them again, and the links. */
async function forgetPages(database: IDBPDatabase): Promise<void> {
  const transaction = database.transaction(['documents', PROMISED_IDS], 'readwrite')
  const pages = transaction.objectStore('documents')
  const idsByPath = new Map<unknown, unknown>()
  for await (const { key, primaryKey } of pages.index('filepath')) {
    idsByPath.set(key, primaryKey)
    void pages.delete(primaryKey)
  }
  await transaction.objectStore(PROMISED_IDS).put({ id: 'pages', idsByPath })
  await transaction.done
}
