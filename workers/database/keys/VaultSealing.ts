import { CloudVaultState } from '@/shared/constants'
import type { LocalConfig } from '@/shared/records'
import { KeyedQueue } from '@/shared/timing'
import type { WorkerContext } from '../context'
import { DatabaseClosedError } from '../layer/errors'
import { SyncProgressReporter } from '../sync/SyncProgressReporter'

/** In a vault's own settings while it may hold sealed records; `isComplete` once it holds no others. */
const MARK = 'sealing'

/** Brings all records of a vault into the form that the vault has now. A run that breaks off is taken up again. */
export class VaultSealing {
  private readonly runs = new KeyedQueue()

  constructor(private readonly context: WorkerContext) {}

  /** The open vault first. */
  async encryptAllRemoteVaults(): Promise<void> {
    const { Vaults, configDatabase } = this.context.$deviceService
    const ids = (await Vaults.list('')).flatMap(({ id, type }) => (type === 'remote' ? id : []))
    for (const id of new Set([...ids.filter(id => configDatabase.isActiveVault(id)), ...ids]))
      await this.encryptVault(id)
  }

  encryptVault(vaultId: string): Promise<void> {
    return this.run(vaultId, async reporter => {
      const { LocalConfig, Images } = this.context.$deviceService
      if (!(await Images.encryption.shouldEncrypt(vaultId))) return
      // The bytes of an image may have been out of reach the last time.
      if ((await this.mark(vaultId))?.['isComplete']) return Images.encryptAllContent(vaultId)

      for (const repository of this.repositories()) await repository.encryptAllContent(vaultId, reporter)
      await LocalConfig.save(vaultId, { id: MARK, isComplete: true })
      reporter.done()
    })
  }

  /** A vault that has left the cloud must not need the account's keys. */
  decryptVault(vaultId: string): Promise<void> {
    return this.run(vaultId, async reporter => {
      const { LocalConfig, keys } = this.context.$deviceService
      if (!keys.isEncryptionUnlocked || !(await LocalConfig.retrieve(vaultId, MARK))) return
      await LocalConfig.save(vaultId, { id: MARK, isComplete: false })
      for (const repository of this.repositories()) await repository.encryptAllContent(vaultId, reporter)
      await LocalConfig.delete(vaultId, { id: MARK })
      reporter.done()
    })
  }

  /** Before the first sealed record can come into the vault. */
  async mark(vaultId: string): Promise<LocalConfig | null> {
    const { LocalConfig, keys } = this.context.$deviceService
    if (!keys.isEncryptionUnlocked) return null
    return (await LocalConfig.retrieve(vaultId, MARK)) ?? LocalConfig.save(vaultId, { id: MARK, isComplete: false })
  }

  /** Work on the images of a page that was published or withdrawn follows the runs, and each other. */
  inTurn(vaultId: string, work: () => Promise<void>): Promise<void> {
    return this.runs.run([vaultId], work)
  }

  private repositories() {
    const { Documents, Projects, Images, Integrations, Views, Versions, Events, Tasks } = this.context.$deviceService
    return [Documents, Projects, Images, Integrations, Views, Versions, Events, Tasks]
  }

  private run(vaultId: string, work: (reporter: SyncProgressReporter) => Promise<void>): Promise<void> {
    return this.inTurn(vaultId, async () => {
      const { $deviceService } = this.context
      const reporter = new SyncProgressReporter(vaultId)
      $deviceService.registerProgressListeners(reporter, CloudVaultState.ENCRYPTING_VAULT)
      try {
        await (
          await $deviceService.vaults.require(vaultId)
        ).started
        await work(reporter)
      } catch (cause) {
        if (!(cause instanceof DatabaseClosedError)) this.report(vaultId, cause)
      }
    })
  }

  private report(vaultId: string, cause: unknown): void {
    const error = new Error(`Vault ${vaultId} is only partly encrypted`, { cause })
    const message = 'Not everything in the vault could be encrypted. It goes on at the next start.'
    console.error(error)
    this.context.emit('crashReport', 'trackError', error)
    this.context.emit('toast', 'message', { message })
    const deviceStatus = { state: CloudVaultState.ERROR, info: { message } }
    this.context.emit('store', 'dispatch:vault/setVaultStatus', { vaultId, deviceStatus })
  }
}
