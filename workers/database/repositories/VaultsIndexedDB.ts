import { ChangeType, type ChangeRecord, type SaveOptions, type Vault } from '@/shared/records'
import type { Fields } from '../base/BaseIndexedDB'
import { endPublications } from '../sharing/endPublications'
import { ConfigRepository } from './ConfigRepository'

export class VaultsIndexedDB extends ConfigRepository<Vault> {
  override readonly tableName = 'vaults'
  override entity = 'vault'
  override readonly essentialFields = ['type']

  /** From here on, the databases of vaults are opened, updated and closed as the records of the vaults change. */
  registerVaultSync(): void {
    this.registerLocalSync('')
  }

  /** A vault that comes into the cloud may still hold what an earlier version had published there. */
  override async save(vaultId: string, vault: Fields<Vault>, options?: SaveOptions): Promise<Vault> {
    const isEntering = vault.type === 'remote' && (await this.retrieve('', vault.id))?.type === 'local'
    if (isEntering) await endPublications(this.context, vault.id)
    return super.save(vaultId, vault, options)
  }

  override subprocessLocalChanges(_vaultId: string, change: ChangeRecord<Vault>): Promise<void> {
    return this.follow(change)
  }

  override subprocessRemoteChanges(_vaultId: string, change: ChangeRecord<Vault>): Promise<void> {
    return this.follow(change)
  }

  /** The record may have changed again since: a vault that is back in its folder must not leave that late. */
  private async follow({ type, key, mods }: ChangeRecord<Vault>): Promise<void> {
    const { vaults, cloud, Documents, LocalConfig } = this.context.$deviceService
    if (type === ChangeType.DELETE) return vaults.remove(key)
    const vault = await this.retrieve('', key)
    if (!vault) return
    await vaults.keepUp(vault)
    await cloud.followVault(key)
    if (!mods || !('preferences' in mods)) return
    Documents.unwrittenDays.renew(key)
    await LocalConfig.tellHost(key)
  }
}
