import type { Vault } from '@/shared/records'
import type { WorkerContext } from '../context'
import { DatabaseClosedError } from '../layer/errors'
import { VaultDatabase } from './VaultDatabase'

/** The one database object of each vault. */
export class VaultDatabases {
  private readonly databases = new Map<string, VaultDatabase>()

  constructor(private readonly context: WorkerContext) {}

  /** Registers the vault; opens nothing. The same object for the same vault, whatever has changed in its record. */
  openVaultDatabase(vault: Vault): VaultDatabase {
    const known = this.databases.get(vault.id)
    if (known) return known
    const database = new VaultDatabase(vault, this.context)
    this.databases.set(vault.id, database)
    return database
  }

  /** Opens it if it is not open. One that a browser or another tab has closed is left to the `StorageWatch`. */
  getVaultDatabase(vaultId: string): VaultDatabase | null {
    const database = this.databases.get(vaultId)
    const { storage } = this.context.$deviceService
    if (database && !database.isOpen && !database.isLocked && !storage.hasTaken(database)) {
      database.open().catch((error: unknown) => console.error(error))
    }
    return database ?? null
  }

  require(vaultId: string): VaultDatabase {
    const database = this.getVaultDatabase(vaultId)
    if (!database) throw new DatabaseClosedError(vaultId)
    return database
  }

  list(): VaultDatabase[] {
    return [...this.databases.values()]
  }

  /** With all that it holds. */
  async deleteVaultDatabase(vaultId: string): Promise<void> {
    const database = this.databases.get(vaultId)
    await database?.settled()
    // Whoever still asks for it would open it again.
    this.databases.delete(vaultId)
    await database?.delete()
  }
}
