import { partition } from 'lodash-es'
import { CloudVaultState, SyncStatusCode } from '@/shared/constants'
import type { WorkerContext } from '../context'
import type { Database } from '../layer/Database'
import { countUnsent } from './countUnsent'
import { NODE_IS_MISSING, SyncEngine } from './engine/SyncEngine'
import { forgetCloudStates } from './protocol/cloudStates'
import { CloudSyncProtocol } from './protocol/CloudSyncProtocol'
import { LiveNews } from './protocol/LiveNews'
import type { Synced } from './protocol/Session'
import { configSyncableServices } from './services/configSyncableServices'
import type { SyncableService } from './services/SyncableService'
import { vaultSyncableServices } from './services/vaultSyncableServices'
import { SyncProgressReporter } from './SyncProgressReporter'

const RETRIES_WITHOUT_NODE = 5
const TEXTS_AT_ONCE = 500
/** Between so many, the images of others arrive. */
const IMAGES_AT_ONCE = 10

/** Ties one database to the cloud: a vault's, or with an empty vault id the configuration. */
export class DatabaseSync {
  /** Settles with the first pull and push that come through, however many connections that takes. */
  readonly cloudSyncPromise: Promise<void>
  /** The same with the images. */
  readonly wholeSyncPromise: Promise<unknown>
  private readonly syncable: SyncEngine
  /** By address. Images have a road of their own, so that no text ever waits for them. */
  private readonly roads = new Map<string, CloudSyncProtocol>()
  private readonly statuses = new Map<string, SyncStatusCode>()
  private readonly busyReporters = new Set<SyncProgressReporter>()
  /** False once somebody has ended the connections, perhaps while they were being made one after the other. */
  private isWanted = false
  private onFirstSync = () => {}
  private onFirstImages = () => {}
  private readonly waitingForRest: (() => void)[] = []

  constructor(
    private readonly context: WorkerContext,
    private readonly database: Database,
    private readonly vaultId: string,
  ) {
    this.cloudSyncPromise = new Promise(resolve => (this.onFirstSync = resolve))
    const images = new Promise<void>(resolve => (this.onFirstImages = resolve))
    this.wholeSyncPromise = Promise.all([this.cloudSyncPromise, images])
    this.syncable = new SyncEngine(database, this.roads)
    this.syncable.on('statusChanged', (status, url) => this.followStatus(status, url))
    database.on('closing', () => this.stop())
  }

  /** Resolves when the first exchange is over; how it ended, the status tells. Joins connections that run. */
  async connectSync(): Promise<void> {
    this.layRoads()
    this.isWanted = true
    for (const url of this.roads.keys()) if (this.isWanted) await this.connect(url)
  }

  async disconnectSync(): Promise<void> {
    this.stop()
    if (!this.database.isOpen) return
    this.layRoads()
    await Promise.all([...this.roads.keys()].map(url => this.syncable.disconnect(url)))
  }

  /** The database leaves the cloud. Should it come back, it is uploaded whole. */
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
    await Promise.all([...this.roads.values()].map(road => road.settled()))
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
    const nodes = await Promise.all([...this.roads.keys()].map(url => this.syncable.nodeOf(url)))
    return Math.min(...nodes.map(node => Number(node?.syncContext?.['lastFetchTimestamp']))) || null
  }

  /** Since the database was made. */
  async hasPulled(): Promise<boolean> {
    return (await this.syncable.nodeOf(this.url))?.syncContext?.['lastFetchTimestamp'] !== undefined
  }

  fetchSoon(): void {
    for (const road of this.roads.values()) road.fetchSoon()
  }

  async getSyncStatus(): Promise<SyncStatusCode> {
    this.layRoads()
    return joinStatuses(await Promise.all([...this.roads.keys()].map(url => this.syncable.getStatus(url))))
  }

  /** Records whose last change no other device can have. */
  async countUnsent(): Promise<number> {
    this.layRoads()
    const first = await this.syncable.nodeOf(this.url)
    const counts = [...this.roads].map(async ([url, { synced }]) =>
      countUnsent(synced, (await this.syncable.nodeOf(url)) ?? first),
    )
    return (await Promise.all(counts)).reduce((sum, count) => sum + count, 0)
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
    for (const road of this.roads.values()) road.stop()
  }

  private layRoads(): void {
    const { context, vaultId, database } = this
    if (this.roads.size > 0) return
    const news = new LiveNews(context, vaultId)
    const describe = (services: SyncableService[]): Synced => ({
      ...{ context, database, vaultId, services, news },
      loadReporter: this.createReporter(CloudVaultState.CLOUD_VAULT_LOADING),
      sendReporter: this.createReporter(CloudVaultState.CLOUD_VAULT_SENDING),
    })
    const services = vaultId ? vaultSyncableServices(context, vaultId) : configSyncableServices(context)
    const [images, others] = partition(services, ({ tableName }) => tableName === 'images')
    const texts = new CloudSyncProtocol(describe(others), {
      slice: TEXTS_AT_ONCE,
      onConnected: () => this.onFirstSync(),
    })
    this.roads.set(this.url, texts)
    if (images.length === 0) return
    this.roads.set(
      `${this.url}#images`,
      new CloudSyncProtocol(describe(images), {
        slice: IMAGES_AT_ONCE,
        after: texts,
        onConnected: () => this.onFirstImages(),
      }),
    )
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
    const status = joinStatuses([...this.roads.keys()].map(road => statuses.get(road) ?? SyncStatusCode.OFFLINE))
    const [name = ''] = Object.entries(SyncStatusCode).find(([, code]) => code === changed) ?? []
    console.debug(`[${url} ${this.database.name}]: Protocol ${name.toLowerCase()}`)
    if (vaultId) this.context.emit('store', 'dispatch:vault/setSyncStatus', { status, vaultId })
    if (isAtRest(status)) for (const resolve of this.waitingForRest.splice(0)) resolve()
    // Where another tab leads, that one has synced.
    if (changed === SyncStatusCode.ONLINE && url === this.url) this.onFirstSync()
  }
}

/** In step is only what is so on every road. The others are connected a moment after the first. */
function joinStatuses([first = SyncStatusCode.OFFLINE, ...others]: SyncStatusCode[]): SyncStatusCode {
  const behind = others.find(status => status !== SyncStatusCode.ONLINE)
  if (first !== SyncStatusCode.ONLINE || behind === undefined) return first
  return behind === SyncStatusCode.OFFLINE || behind === SyncStatusCode.CONNECTING ? SyncStatusCode.SYNCING : behind
}

/** A connection that was only ended is followed by another. */
function isAtRest(status: SyncStatusCode): boolean {
  return (
    status === SyncStatusCode.ONLINE || status === SyncStatusCode.ERROR || status === SyncStatusCode.ERROR_WILL_RETRY
  )
}
