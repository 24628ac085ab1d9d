import type { Vault } from '@/shared/records'
import { KeyedQueue } from '@/shared/timing'
import type { WorkerContext } from '../context'
import type { VaultDatabase } from '../databases/VaultDatabase'
import { DatabaseClosedError, reportUnlessClosed } from '../layer/errors'

/** Opens, updates and deletes the databases of vaults when the records of the vaults are added, changed or deleted. */
export class VaultLifecycle {
  private readonly queue = new KeyedQueue()
  /** The folders that the host watches, by vault. */
  private readonly watched = new Map<string, string>()
  private readonly deletedIds = new Set<string>()

  constructor(private readonly context: WorkerContext) {}

  /** Connecting, disconnecting, importing and deleting a vault follow one another. */
  inTurn<Result>(vaultId: string, work: () => Promise<Result>): Promise<Result> {
    return this.queue.run([vaultId], work)
  }

  /** A vault is known from here on, and its folder watched; its database is not opened yet. */
  register(vault: Vault): VaultDatabase {
    const database = this.context.$deviceService.vaultDatabases.openVaultDatabase(vault)
    database.vault = vault
    this.deletedIds.delete(vault.id)
    this.context.emit('utils', 'utils index entity', { vaultId: vault.id, type: 'vault', entity: { ...vault } })
    this.registerWatch(vault)
    return database
  }

  /** A vault was made or changed while the application runs. */
  async keepUp(vault: Vault): Promise<void> {
    const database = this.register(vault)
    if (await this.mayOpen(vault)) await database.initialize()
  }

  /**
   * The database of a vault, which may have been made a moment ago. For a locked vault this waits until it is unlocked.
   */
  async require(vaultId: string): Promise<VaultDatabase> {
    const { Vaults, vaultDatabases, keys } = this.context.$deviceService
    const known = vaultDatabases.getVaultDatabase(vaultId)
    if (known?.isLocked) {
      await keys.untilNotLocked()
      // It may have left with its account. Opening it would make it again.
      if (this.isDeleted(vaultId)) throw new DatabaseClosedError(vaultId)
      await known.open()
    }
    if (known) return known

    const vault = await Vaults.retrieve('', vaultId)
    if (!vault) throw new Error(`There is no vault ${vaultId}`)
    this.keepUp(vault).catch((error: unknown) => console.error(error))
    return this.require(vaultId)
  }

  async isLocked(vaultId: string): Promise<boolean> {
    const { Vaults, keys } = this.context.$deviceService
    const vault = await Vaults.retrieve('', vaultId)
    return vault !== null && keys.locks(vault)
  }

  /** Whether the vault was deleted since the start. A vault that is merely unknown may still come. */
  isDeleted(vaultId: string): boolean {
    return this.deletedIds.has(vaultId)
  }

  /** At the start: vaults of this device at once, those of the cloud when their owner is signed in and unlocked. */
  async initializeAvailable(vaults: Vault[]): Promise<void> {
    const openAll = async (type: Vault['type']) => {
      const available = vaults.filter(vault => vault.type === type)
      const results = await Promise.allSettled(available.map(vault => this.register(vault).initialize()))
      for (const result of results) if (result.status === 'rejected') console.error(result.reason)
    }
    await openAll('local')
    if (await this.isAccountReady()) await openAll('remote')
  }

  /** The vault's record is gone; its folder stays on disk, with everything that was written until now. */
  remove(vaultId: string): Promise<void> {
    this.deletedIds.add(vaultId)
    this.context.emit('deviceService', 'notification:removeVault', { vaultId })
    return this.inTurn(vaultId, async () => {
      await this.finishFiles(vaultId)
      this.unwatch(vaultId)
      await this.context.$deviceService.vaultDatabases.deleteVaultDatabase(vaultId)
      this.context.emit('searchService', 'search remove vault', { vaultId })
    })
  }

  /** Deletes the vault in the cloud first, and then here. */
  async deleteVault(vault: Vault): Promise<void> {
    const { vaultDatabases, cloud, Vaults } = this.context.$deviceService
    if (!vaultDatabases.getVaultDatabase(vault.id)) return
    if (vault.type === 'remote') {
      await cloud.unregisterVault(vault.id)
      const callerContext = 'DatabaseController deleteVault'
      await this.context.invoke('cloudService', 'cloud delete', { entity: 'vaults', payload: vault, callerContext })
    }
    await this.remove(vault.id)
    if (await Vaults.retrieve('', vault.id)) await this.context.invoke('store', 'dispatch:vault/delete', vault.id)
  }

  async mayOpen({ type }: Vault): Promise<boolean> {
    return type === 'local' || this.isAccountReady()
  }

  private async isAccountReady(): Promise<boolean> {
    const { keys } = this.context.$deviceService
    if (!(await this.context.$deviceService.account.getUser())) return false
    await keys.refresh()
    return !keys.isLocked
  }

  /**
   * Has to come before every other request to the host for the vault: the host writes only into folders that it knows.
   */
  private registerWatch({ id, filepath }: Vault): void {
    if (this.context.$config.platform !== 'desktop' || (this.watched.get(id) ?? null) === (filepath || null)) return
    if (!filepath) return this.leaveFolder(id)
    this.watched.set(id, filepath)
    this.context.emit('deviceService', 'vault:registerWatch', { path: filepath, id })
  }

  /**
   * Images that are only in the folder are copied into the database first, as long as the host watches the folder. In
   * others it does not read. That takes a while, and the vault may get its folder back meanwhile.
   */
  private leaveFolder(id: string): void {
    const { folders, vaultDatabases } = this.context.$deviceService
    folders
      .removeFilepaths(id)
      .then(() => {
        if (!vaultDatabases.getVaultDatabase(id)?.hasFolder) this.unwatch(id)
      })
      .catch(reportUnlessClosed(`Vault ${id} could not leave its folder`))
  }

  private async finishFiles(vaultId: string): Promise<void> {
    try {
      if (this.watched.has(vaultId)) await this.context.$deviceService.folders.settleOwedWrites(vaultId)
    } catch (error) {
      console.warn(`The last changes of vault ${vaultId} are not in its folder`, error)
    }
  }

  private unwatch(id: string): void {
    if (this.watched.delete(id)) this.context.emit('deviceService', 'vault:removeWatch', { id })
  }
}
