import type { AppServices } from '@/services'
import { RepositoryClient } from '@/bus/database/RepositoryClient'
import { DatabaseOperation, ServiceKey } from '@/shared/constants'
import type { User, Vault } from '@/shared/records'
import { createTurns } from '@/shared/timing'
import { useUserStore } from '../account/useUserStore'
import { useAppSettingsStore } from '../appSettings/useAppSettingsStore'
import { useDocumentStore } from '../document/useDocumentStore'
import { useEventStore } from '../event/useEventStore'
import { useFolderStore } from '../folder/useFolderStore'
import { useKnownVaults } from '../vault/useKnownVaults'
import { useVaultConfigStore } from '../vaultConfig/useVaultConfigStore'
import { useViewStore } from '../view/useViewStore'

const inTurn = createTurns()

/**
 * A browser that is short of room throws away the databases of a page, even while the page is open. The window still
 * knows the account, the vaults and the content of the open vault. This stores whatever of it is missing in the new
 * databases.
 */
export function storeAgain(services: AppServices): Promise<void> {
  return inTurn(async () => {
    await storeConfiguration(services)
    await storeOpenVault()
  }).catch((error: unknown) => console.error('What the browser has thrown away could not all be stored again', error))
}

/** The account comes first: without it, the database would take a cloud vault for somebody else's. */
async function storeConfiguration({ workers: { database }, serviceRegistry }: AppServices): Promise<void> {
  const { user } = useUserStore()
  const users = new RepositoryClient<User>(database, 'users')
  if (user && (await users.list('')).length === 0) await users.save('', user)

  const stored = new Set((await database.list<Vault>('', 'vaults')).map(({ id }) => id))
  const { writable, activeVaultId } = useKnownVaults()
  for (const { status: _status, toBeDeleted: _mark, ...vault } of writable.vaults.list) {
    if (!stored.has(vault.id)) await database.Vaults.save('', vault, { updatedAt: false })
  }
  if (!activeVaultId) return
  await serviceRegistry.invoke(ServiceKey.DATABASE, DatabaseOperation.SET_ACTIVE_VAULT, {
    payload: { id: activeVaultId },
  })
  await useAppSettingsStore().storeAgain()
}

async function storeOpenVault(): Promise<void> {
  if (!useKnownVaults().activeVaultId) return
  useVaultConfigStore().storeAgain()
  for (const store of [useFolderStore(), useDocumentStore(), useViewStore(), useEventStore()]) await store.storeAgain()
}
