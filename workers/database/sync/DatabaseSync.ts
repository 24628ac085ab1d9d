import { CloudVaultState, SyncStatusCode } from '@/shared/constants'
import type { WorkerContext } from '../context'
import type { Database } from '../layer/Database'
import { countUnsent } from './countUnsent'
import { NODE_IS_MISSING, SyncEngine } from './engine/SyncEngine'
import { forgetCloudStates } from './protocol/cloudStates'
import { CloudSyncProtocol } from './protocol/CloudSyncProtocol'
import type { Synced } from './protocol/Session'
import { configSyncableServices } from './services/configSyncableServices'
import { vaultSyncableServices } from './services/vaultSyncableServices'
import { SyncProgressReporter } from './SyncProgressReporter'

const RETRIES_WITHOUT_NODE = 5

/** Ties one database to the cloud: a vault's, or with an empty vault id the configuration. */
export class DatabaseSync {
  /** Settles with the first pull and push that come through, however many connections that takes. */
  readonly cloudSyncPromise: Promise<void>
  readonly syncable: SyncEngine
  private onFirstSync = () => {}
  private readonly waitingForRest: (() => void)[] = []
  private protocol: CloudSyncProtocol | null = null

  constructor(
    private readonly context: WorkerContext,
    private readonly database: Database,
    private readonly vaultId: string,
  ) {
    this.cloudSyncPromise = new Promise(resolve => (this.onFirstSync = resolve))
    this.syncable = new SyncEngine(database)
    this.syncable.on('statusChanged', (status, url) => this.followStatus(status, url))
    database.on('closing', () => this.protocol?.stop())
  }

  /** Resolves when the first exchange is over; how it ended, the status tells. Joins a connection that runs. */
  async connectSync(attempt = 0): Promise<void> {
    this.protocol ??= this.createProtocol()
    try {
      await this.syncable.connect(this.url)
    } catch (error) {
      if (!(error instanceof Error && error.message === NODE_IS_MISSING)) return
      if (attempt === RETRIES_WITHOUT_NODE) return this.context.emit('crashReport', 'trackError', error.message)
      await new Promise(resolve => setTimeout(resolve, 100 + attempt))
      return this.connectSync(attempt + 1)
    }
  }

  async disconnectSync(): Promise<void> {
    if (!this.database.isOpen) return
    this.protocol?.stop()
    await this.syncable.disconnect(this.url)
  }

  /** The database leaves the cloud. Should it come back, it is uploaded whole. */
  async forgetCloud(): Promise<void> {
    await this.database.open()
    if (!(await this.syncable.nodeOf(this.url))) return
    await this.disconnectSync()
    await this.settled()
    await forgetCloudStates(this.database)
    await this.syncable.delete(this.url)
  }

  /** Resolves when no request is under way any more. */
  async settled(): Promise<void> {
    await this.protocol?.settled()
  }

  /** Resolves when nothing is left to send, or nothing can be sent. */
  async untilSent(): Promise<void> {
    const changed = new Promise<void>(resolve => this.waitingForRest.push(resolve))
    if (!isAtRest(await this.getSyncStatus())) await changed
  }

  /** Pulls and sends everything. Answers from when on somebody may have written more, or null without a connection. */
  async catchUp(): Promise<number | null> {
    await this.disconnectSync()
    await this.settled()
    await this.connectSync()
    await this.untilSent()
    if ((await this.getSyncStatus()) !== SyncStatusCode.ONLINE) return null
    return Number((await this.syncable.nodeOf(this.url))?.syncContext?.['lastFetchTimestamp']) || null
  }

  fetchSoon(): void {
    this.protocol?.fetchSoon()
  }

  getSyncStatus(): Promise<SyncStatusCode> {
    return this.syncable.getStatus(this.url)
  }

  /** Records whose last change no other device can have. */
  async countUnsent(): Promise<number> {
    return countUnsent(this.describe(), await this.syncable.nodeOf(this.url))
  }

  private get url(): string {
    return this.context.$config.baseUrl
  }

  private createProtocol(): CloudSyncProtocol {
    const synced = this.describe()
    this.registerProgressListeners(synced.loadReporter, CloudVaultState.CLOUD_VAULT_LOADING)
    this.registerProgressListeners(synced.sendReporter, CloudVaultState.CLOUD_VAULT_SENDING)
    const protocol = new CloudSyncProtocol(synced, () => this.onFirstSync())
    this.syncable.protocols.set(this.url, protocol)
    return protocol
  }

  private describe(): Synced {
    const { context, database, vaultId } = this
    return {
      context,
      database,
      vaultId,
      services: vaultId ? vaultSyncableServices(context, vaultId) : configSyncableServices(context),
      loadReporter: new SyncProgressReporter(database.name),
      sendReporter: new SyncProgressReporter(database.name),
    }
  }

  private registerProgressListeners(reporter: SyncProgressReporter, state: CloudVaultState): void {
    const report = (reported: CloudVaultState, { vaultId, ...info }: { vaultId: string }) =>
      this.context.emit('store', 'dispatch:vault/setVaultStatus', { vaultId, cloudStatus: { state: reported, info } })
    reporter.on('progress', event => report(state, event))
    reporter.on('complete', event => report(CloudVaultState.OKAY, event))
  }

  private followStatus(status: SyncStatusCode, url: string): void {
    const { vaultId } = this
    const [name = ''] = Object.entries(SyncStatusCode).find(([, code]) => code === status) ?? []
    console.debug(`[${url} ${this.database.name}]: Protocol ${name.toLowerCase()}`)
    if (vaultId) this.context.emit('store', 'dispatch:vault/setSyncStatus', { status, vaultId })
    if (isAtRest(status)) for (const resolve of this.waitingForRest.splice(0)) resolve()
    // Where another tab is the master, that one has synced.
    if (status === SyncStatusCode.ONLINE) this.onFirstSync()
  }
}

/** A connection that was only ended is followed by another. */
function isAtRest(status: SyncStatusCode): boolean {
  return (
    status === SyncStatusCode.ONLINE || status === SyncStatusCode.ERROR || status === SyncStatusCode.ERROR_WILL_RETRY
  )
}
