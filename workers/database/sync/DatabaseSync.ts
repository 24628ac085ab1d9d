import { partition } from 'lodash-es'
import { CloudVaultState, SyncStatusCode } from '@/shared/constants'
import type { WorkerContext } from '../context'
import type { SyncNode } from '../layer/changeLog/SyncNode'
import type { Database } from '../layer/Database'
import { reportUnlessClosed } from '../layer/errors'
import { SYNC_NODES } from '../layer/schema'
import { NODE_IS_MISSING, SyncEngine } from './engine/SyncEngine'
import { listUnsent } from './listUnsent'
import { readPublicAddress } from './readPublicAddress'
import { forgetCloudStates, listOwedStates } from './protocol/cloudStates'
import { CloudSyncProtocol } from './protocol/CloudSyncProtocol'
import { LiveNews } from './protocol/LiveNews'
import type { Synced } from './protocol/Session'
import { configSyncableServices } from './services/configSyncableServices'
import type { SyncableService, SyncedRecord } from './services/SyncableService'
import { vaultSyncableServices } from './services/vaultSyncableServices'
import { SyncProgressReporter } from './SyncProgressReporter'

const RETRIES_WITHOUT_NODE = 5
const TEXTS_AT_ONCE = 500
/** Few, since a pull that brings other devices' images has to wait for them. */
const IMAGES_AT_ONCE = 10

/**
 * Keeps one database in step with the cloud: that of a vault, or with an empty vault id the configuration.
 *
 * A vault has two channels, one for its texts and one for its images, each with its own queue and its own place in the
 * change log. So a word that somebody types reaches other devices at once, while forty photos are still being sent.
 */
export class DatabaseSync {
  /** Resolves after the first complete exchange of texts, which may take several connections. */
  readonly cloudSyncPromise: Promise<void>
  /** Resolves after the first complete exchange of texts and images. */
  readonly wholeSyncPromise: Promise<unknown>
  private readonly syncable: SyncEngine
  /** By the address under which the sync engine knows them. */
  private readonly channels = new Map<string, CloudSyncProtocol>()
  private readonly statuses = new Map<string, SyncStatusCode>()
  private readonly busyReporters = new Set<SyncProgressReporter>()
  /** False when the connections were ended, which can happen while they are still being made one after the other. */
  private isWanted = false
  /** The last connections were ended only to be made anew, with those of all other databases. */
  private isRenewed = false
  private hasRefused = false
  private onFirstSync = () => {}
  private onFirstImages = () => {}
  private onStopped = () => {}
  private readonly waitingForRest: (() => void)[] = []

  constructor(
    private readonly context: WorkerContext,
    private readonly database: Database,
    private readonly vaultId: string,
  ) {
    this.cloudSyncPromise = new Promise(resolve => (this.onFirstSync = resolve))
    const images = new Promise<void>(resolve => (this.onFirstImages = resolve))
    this.wholeSyncPromise = Promise.all([this.cloudSyncPromise, images])
    this.syncable = new SyncEngine(database, this.channels)
    this.syncable.on('statusChanged', (status, url) => this.followStatus(status, url))
    database.on('closing', () => this.stop())
  }

  /**
   * Resolves when the first exchange has succeeded or failed, which `getSyncStatus` tells. Running connections stay.
   */
  async connectSync(): Promise<void> {
    this.createChannels()
    this.isWanted = true
    for (const url of this.channels.keys()) if (this.isWanted) await this.connect(url)
  }

  async disconnectSync(): Promise<void> {
    this.stop()
    if (!this.database.isOpen) return
    this.createChannels()
    await Promise.all([...this.channels.keys()].map(url => this.syncable.disconnect(url)))
  }

  /** Called when the database leaves the cloud. If it is connected again, all of it is uploaded. */
  async forgetCloud(): Promise<void> {
    await this.database.open()
    if (!(await this.syncable.nodeOf(this.url))) return
    await this.disconnectSync()
    await this.settled()
    await forgetCloudStates(this.database)
    await this.syncable.forget()
  }

  /** Resolves when no request is under way any more. */
  async settled(): Promise<void> {
    await Promise.all([...this.channels.values()].map(channel => channel.settled()))
  }

  /** Resolves when nothing is left to send, or nothing can be sent. */
  async untilSent(): Promise<void> {
    const changed = new Promise<void>(resolve => this.waitingForRest.push(resolve))
    if (!isAtRest(await this.getSyncStatus())) await changed
  }

  /**
   * Pulls and sends everything. Answers the time up to which this device knows all that others wrote, or null when
   * offline.
   */
  async catchUp(): Promise<number | null> {
    await this.disconnectSync()
    await this.settled()
    await this.connectSync()
    // Whoever waits for this can hold up the next connection.
    const stopped = new Promise<void>(resolve => (this.onStopped = resolve))
    if (this.isWanted) await Promise.race([this.untilSent(), stopped])
    if ((await this.getSyncStatus()) !== SyncStatusCode.ONLINE) {
      if (!this.isRenewed) return null
      const { cloud } = this.context.$deviceService
      await cloud.connectAllSync()
      return this.catchUp()
    }
    const nodes = await Promise.all([...this.channels.keys()].map(url => this.syncable.nodeOf(url)))
    return Math.min(...nodes.map(node => Number(node?.syncContext?.['lastFetchTimestamp']))) || null
  }

  /** Whether this database has ever received anything from the cloud, at this address or a former one. */
  async hasPulled(): Promise<boolean> {
    const nodes = await this.database.table<SyncNode>(SYNC_NODES).listByIndex('type', ['remote'])
    return nodes.some(({ syncContext }) => syncContext?.['lastFetchTimestamp'] !== undefined)
  }

  /** For texts that the database has no room for. Answers whether the cloud has all that is not stored. */
  async sendUnstored(table: string, records: SyncedRecord[]): Promise<boolean> {
    this.createChannels()
    const texts = this.channels.get(this.url)!
    return texts.tables.includes(table) && texts.sendUnstored(table, records)
  }

  fetchSoon(): void {
    for (const channel of this.channels.values()) channel.fetchSoon()
  }

  /** Resolves when the texts are here that others have written by now. Does not wait for a connection. */
  async fetchNow(): Promise<void> {
    await this.channels.get(this.url)?.fetchNow()
  }

  async getSyncStatus(): Promise<SyncStatusCode> {
    this.createChannels()
    return joinStatuses(await Promise.all([...this.channels.keys()].map(url => this.syncable.getStatus(url))))
  }

  /** The records with a change that the cloud has not got, by `recordKey`. */
  async listUnsent(): Promise<string[]> {
    this.createChannels()
    const first = await this.syncable.nodeOf(this.url)
    const unsent = [...this.channels].map(async ([url, { synced }]) => [
      ...(await listUnsent(synced, (await this.syncable.nodeOf(url)) ?? first)),
    ])
    return (await Promise.all(unsent)).flat()
  }

  /** Where strangers read a page or a folder at the moment. */
  async publicAddressOf(table: string, key: string): Promise<string | null> {
    return readPublicAddress(this.database, await this.syncable.nodeOf(this.url), { table, key })
  }

  private get url(): string {
    return this.context.$config.baseUrl
  }

  private async connect(url: string, attempt = 0): Promise<void> {
    try {
      await this.syncable.connect(url)
    } catch (error) {
      if (!(error instanceof Error && error.message === NODE_IS_MISSING)) return
      if (attempt === RETRIES_WITHOUT_NODE) return this.context.emit('crashReport', 'trackError', error.message)
      await new Promise(resolve => setTimeout(resolve, 100 + attempt))
      return this.connect(url, attempt + 1)
    }
  }

  private stop(): void {
    this.isWanted = false
    this.isRenewed = this.context.$deviceService.cloud.isRenewing
    for (const channel of this.channels.values()) channel.stop()
    this.onStopped()
  }

  private createChannels(): void {
    const { context, vaultId, database } = this
    if (this.channels.size > 0) return
    const news = new LiveNews(context, vaultId)
    const describe = (services: SyncableService[]): Synced => ({
      ...{ context, database, vaultId, services, news },
      loadReporter: this.createReporter(CloudVaultState.CLOUD_VAULT_LOADING),
      sendReporter: this.createReporter(CloudVaultState.CLOUD_VAULT_SENDING),
    })
    const services = vaultId ? vaultSyncableServices(context, vaultId) : configSyncableServices(context)
    const [images, others] = partition(services, ({ tableName }) => tableName === 'images')
    const onExchanged = () => void this.tellRefused().catch(reportUnlessClosed('The refused changes were not counted'))
    const texts = new CloudSyncProtocol(describe(others), {
      slice: TEXTS_AT_ONCE,
      onConnected: () => this.onFirstSync(),
      onExchanged,
    })
    this.channels.set(this.url, texts)
    if (images.length === 0) return
    this.channels.set(
      `${this.url}#images`,
      new CloudSyncProtocol(describe(images), {
        slice: IMAGES_AT_ONCE,
        after: texts,
        onConnected: () => {
          this.onFirstImages()
          context.$deviceService.Images.files.retrySoon(vaultId)
        },
        onExchanged,
      }),
    )
  }

  /** What is still owed after an exchange was refused. The window must not say that all is synced. */
  private async tellRefused(): Promise<void> {
    const tables = [...this.channels.values()].flatMap(channel => channel.tables)
    const hasRefused = (await listOwedStates(this.database, tables)).length > 0
    if (hasRefused === this.hasRefused || !this.vaultId) return
    this.hasRefused = hasRefused
    this.context.emit('store', 'dispatch:syncStatus/setRefused', { vaultId: this.vaultId, hasRefused })
  }

  private createReporter(state: CloudVaultState): SyncProgressReporter {
    const reporter = new SyncProgressReporter(this.database.name)
    const report = (reported: CloudVaultState, { vaultId, ...info }: { vaultId: string }) =>
      this.context.emit('store', 'dispatch:vault/setVaultStatus', { vaultId, cloudStatus: { state: reported, info } })
    reporter.on('progress', event => {
      this.busyReporters.add(reporter)
      report(state, event)
    })
    reporter.on('complete', event => {
      this.busyReporters.delete(reporter)
      if (this.busyReporters.size === 0) report(CloudVaultState.OKAY, event)
    })
    return reporter
  }

  private followStatus(changed: SyncStatusCode, url: string): void {
    const { vaultId, statuses } = this
    statuses.set(url, changed)
    const status = joinStatuses(
      [...this.channels.keys()].map(channel => statuses.get(channel) ?? SyncStatusCode.OFFLINE),
    )
    const [name = ''] = Object.entries(SyncStatusCode).find(([, code]) => code === changed) ?? []
    console.debug(`[${url} ${this.database.name}]: Protocol ${name.toLowerCase()}`)
    // Whoever looks would read that there is no network, a moment before the next connection.
    const isRenewed = status === SyncStatusCode.OFFLINE && this.context.$deviceService.cloud.isRenewing
    const told = isRenewed ? SyncStatusCode.CONNECTING : status
    if (vaultId) this.context.emit('store', 'dispatch:vault/setSyncStatus', { status: told, vaultId })
    if (isAtRest(status)) for (const resolve of this.waitingForRest.splice(0)) resolve()
    // Another tab may do the syncing. Then only its status tells that the first exchange is over.
    if (changed === SyncStatusCode.ONLINE && url === this.url) this.onFirstSync()
  }
}

/** One status for both channels: online only when both are. The second is connected a moment after the first. */
function joinStatuses([first = SyncStatusCode.OFFLINE, ...others]: SyncStatusCode[]): SyncStatusCode {
  const behind = others.find(status => status !== SyncStatusCode.ONLINE)
  if (first !== SyncStatusCode.ONLINE || behind === undefined) return first
  return behind === SyncStatusCode.OFFLINE || behind === SyncStatusCode.CONNECTING ? SyncStatusCode.SYNCING : behind
}

/** Whether nothing more happens by itself. After "offline" another connection usually follows. */
function isAtRest(status: SyncStatusCode): boolean {
  return (
    status === SyncStatusCode.ONLINE || status === SyncStatusCode.ERROR || status === SyncStatusCode.ERROR_WILL_RETRY
  )
}
