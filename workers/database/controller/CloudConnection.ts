import type { LeavingOutcome } from '@/shared/bus/requests/database'
import { SyncStatusCode } from '@/shared/constants'
import type { Vault } from '@/shared/records'
import { createTurns, KeyedQueue } from '@/shared/timing'
import type { WorkerContext } from '../context'
import type { VaultDatabase } from '../databases/VaultDatabase'
import { readStoredFiles } from '../folder/StoredFiles'
import { DatabaseClosedError, reportUnlessClosed } from '../layer/errors'
import { endPublications } from '../sharing/endPublications'
import { isInCloud, readCloudStates } from '../sync/protocol/cloudStates'
import { leaveCloud } from '../sync/leaveCloud'

const CHECK_INTERVAL = 5000

/** Follows the network and keeps the databases connected to the cloud while it can be reached. */
export class CloudConnection {
  /** True until a request fails. */
  isOnline = true
  /** The connections are being ended only to be made anew. */
  isRenewing = false
  /** False while the account asks for a newer version of the application; undefined until it has been asked. */
  isCompatible: boolean | undefined
  private isOnBackground = false
  private isSuspended = false
  private websocketsOnline = false
  private onlineCheck: ReturnType<typeof setInterval> | undefined
  /** Connecting and disconnecting everything never overlap. */
  private readonly forAll = createTurns()
  /** By vault. The vault's own queue (`VaultLifecycle`) is not used, because a long import keeps it busy. */
  private readonly vaultSteps = new KeyedQueue()
  /** The vaults found at the start, whose folders others may have changed since the last run. */
  private readonly toImport = new Set<string>()

  constructor(private readonly context: WorkerContext) {}

  registerNetworkHandlers(): void {
    const { on, $deviceService } = this.context
    on('network:offline', () => this.startNetworkCheck())
    on('network:online', () => {
      if (!this.isOnBackground && !this.isOnline) this.comeOnline()
    })
    on('network:websockets:online', () => void this.reconnect())
    on('network:websockets:offline', () => {
      this.websocketsOnline = false
      void this.checkNetwork()
    })
    on('device:pause', () => {
      this.isOnBackground = true
      void this.disconnectAllSync()
    })
    on('device:resume', () => {
      this.isOnBackground = false
      this.comeOnline()
      // A connection that has slept too is not made anew, and has heard of nothing.
      this.fetchAll()
    })
    // Of several browser tabs one asks the account, for all.
    void this.configuration.cloudSyncPromise.then(() => this.noteCompatibility(this.isCompatible ?? true))
    on('protocol:fetch-remote-data', () => this.fetchAll())
    $deviceService.configDatabase.on('changes', changes => {
      if (!changes.some(({ table }) => table === 'users')) return
      $deviceService.keys
        .refresh()
        .then(() => this.askIfLocked())
        .catch(reportUnlessClosed('The keys of the account were not looked at'))
      void this.connectAllSync()
    })
  }

  /** When the application starts. A cloud vault follows its folder whether or not the cloud can be reached. */
  start(vaults: Vault[]): void {
    for (const { id, type } of vaults) if (type === 'remote') this.toImport.add(id)
    void this.initializeVaultsSync()
    void this.connectAllSync()
  }

  /** Asks again and again until the backend answers. */
  startNetworkCheck(): void {
    if (!this.hasCloud || this.onlineCheck !== undefined) return
    this.setOnline(false)
    this.onlineCheck = setInterval(async () => {
      if (this.isOnBackground) return
      if ((await this.isReachable()) && !this.isOnline) this.comeOnline()
    }, CHECK_INTERVAL)
  }

  /** Resolves when the configuration, which tells what vaults there are, has been brought up to date once. */
  async initializeSync(): Promise<void> {
    if (!this.hasCloud) return
    await this.connectAllSync()
    await this.configuration.cloudSyncPromise
  }

  async initializeVaultsSync(): Promise<void> {
    const { Vaults, keys } = this.context.$deviceService
    // A vault that has left the cloud may still hold encrypted records.
    const listed = keys.isEncryptionUnlocked ? Vaults.list('') : this.remoteVaults()
    await listed
      .then(vaults => Promise.all(vaults.map(({ id }) => this.followVault(id))))
      .catch(reportUnlessClosed('The cloud vaults could not be started'))
  }

  /**
   * No vault is connected before this: an older version would damage what newer ones have written. Every new connection
   * finds that out again, but leads the person to the update only once. They may have gone back to their pages.
   */
  noteCompatibility(isCompatible: boolean): void {
    if (isCompatible === this.isCompatible) return
    this.isCompatible = isCompatible
    if (!isCompatible) this.context.emit('appEvents', 'redirect', { route: '/upgrade' })
    void (isCompatible ? this.initializeVaultsSync() : this.disconnectAllSync())
  }

  fetchConfiguration(): void {
    this.configuration.fetchSoon()
  }

  private fetchAll(): void {
    const { configDatabase, vaultDatabases } = this.context.$deviceService
    for (const { sync } of [configDatabase, ...vaultDatabases.list()]) sync.fetchSoon()
  }

  /**
   * Connects the configuration first, which brings the account's keys, and then the vaults, for which nobody waits
   * here.
   */
  connectAllSync(): Promise<void> {
    return this.next(async () => {
      const { account, keys } = this.context.$deviceService
      if (!this.hasCloud || !(await account.getUser()) || !this.mayConnect) return
      await this.configuration.connectSync()
      await keys.refresh()
      if (this.askIfLocked()) return
      void this.initializeVaultsSync()
    })
  }

  private askIfLocked(): boolean {
    const { isLocked } = this.context.$deviceService.keys
    if (isLocked) this.context.emit('appEvents', 'emit', { event: 'encryption:passphrase' })
    return isLocked
  }

  disconnectAllSync(): Promise<void> {
    return this.next(() => this.disconnectAll())
  }

  async connectAnew(): Promise<void> {
    if (!this.hasCloud) return
    this.isRenewing = true
    await this.disconnectAllSync().finally(() => (this.isRenewing = false))
    this.comeOnline()
  }

  /** Without a vault: the configuration. */
  async disconnectSync(vault?: Pick<Vault, 'id'>): Promise<void> {
    if (!this.hasCloud) return
    if (vault?.id) await this.databaseOf(vault.id)?.sync.disconnectSync()
    else await this.configuration.disconnectSync()
  }

  /**
   * Connects a vault, or disconnects it, as its record says. A cloud vault is connected once the cloud knows it. One
   * that is new there forgets what it knew of an earlier time in the cloud.
   */
  followVault(vaultId: string, { isNewInCloud = false } = {}): Promise<void> {
    return this.inTurn(vaultId, async () => {
      const { Vaults, vaults, configDatabase, sealing } = this.context.$deviceService
      const vault = this.hasCloud && (await Vaults.retrieve('', vaultId))
      if (!vault || vaults.isDeleted(vaultId) || !(await vaults.mayOpen(vault))) return
      const database = vaults.register(vault)
      await this.attempt(vault, 'register protocol for', async () => {
        await database.open()
        await database.initialize()
        if (vault.type === 'local' || isNewInCloud) await database.sync.forgetCloud()
        if (vault.type === 'local') {
          await endPublications(this.context, vaultId)
          return sealing.decryptVault(vaultId)
        }
        await sealing.mark(vaultId)
        const states = await readCloudStates(configDatabase, Vaults.tableName, [vaultId])
        const isKnownThere = isInCloud(states.get(vaultId))
        if (isKnownThere && this.toImport.has(vaultId)) await this.awaitRecords(vault)
        if (isKnownThere && !isNewInCloud) await this.tellAwaited(database)
        if (!database.awaitsJoin) await this.importOnce(vault)
        if (isKnownThere && this.isCompatible && this.mayConnect) this.connectVault(database)
      })
    })
  }

  /** Deletes the vault in the cloud. It stays on this device. */
  leaveCloud(vaultId: string): Promise<LeavingOutcome> {
    return this.vaultSteps.run([vaultId], () => leaveCloud(this.context, vaultId))
  }

  /** The vault is about to be deleted. */
  unregisterVault(vaultId: string): Promise<void> {
    return this.inTurn(vaultId, async () => {
      if (this.hasCloud) await this.databaseOf(vaultId)?.sync.forgetCloud()
    })
  }

  /** Ends every connection at once, also one that is still being made, and allows none until the work is done. */
  async whileDisconnected(work: () => Promise<void>): Promise<void> {
    this.isSuspended = true
    try {
      await this.disconnectAll()
      await this.configuration.settled()
      // A vault that has just left the cloud is still being decrypted with the account's keys.
      for (const { name } of this.context.$deviceService.vaultDatabases.list()) await this.vaultSteps.settled(name)
      await work()
    } finally {
      this.isSuspended = false
    }
  }

  private async disconnectAll(): Promise<void> {
    const vaults = await this.remoteVaults()
    await Promise.all([
      this.disconnectSync(),
      ...vaults.map(vault => this.attempt(vault, 'disconnect', () => this.disconnectSync(vault))),
    ])
  }

  /** Counts changes that the cloud does not have yet. They would be lost with the databases of the cloud vaults. */
  async countUnsentChanges(): Promise<number> {
    const vaults = await this.remoteVaults()
    const counts = await Promise.all(vaults.map(async ({ id }) => this.databaseOf(id)?.countUnsent() ?? 0))
    return counts.reduce((sum, count) => sum + count, 0)
  }

  async isVaultConnected(vaultId: string): Promise<boolean> {
    const vault = await this.context.$deviceService.Vaults.retrieve('', vaultId)
    if (!vault || vault.type === 'local') return vault !== null
    const status = await this.databaseOf(vaultId)?.sync.getSyncStatus()
    return status === SyncStatusCode.ONLINE || status === SyncStatusCode.SYNCING
  }

  /** Vaults of this device come first. */
  async connectedVaults(): Promise<Vault[]> {
    const vaults = await this.context.$deviceService.Vaults.list('')
    const isConnected = await Promise.all(vaults.map(({ id }) => this.isVaultConnected(id)))
    const connected = vaults.filter((_vault, index) => isConnected[index])
    return [...connected.filter(({ type }) => type === 'local'), ...connected.filter(({ type }) => type === 'remote')]
  }

  private get hasCloud(): boolean {
    return this.context.$config.baseUrl !== ''
  }

  private get mayConnect(): boolean {
    return !this.isOnBackground && !this.isSuspended
  }

  private get configuration() {
    return this.context.$deviceService.configDatabase.sync
  }

  private databaseOf(vaultId: string): VaultDatabase | undefined {
    return this.context.$deviceService.vaultDatabases.list().find(({ name }) => name === vaultId)
  }

  private async remoteVaults(): Promise<Vault[]> {
    return (await this.context.$deviceService.Vaults.list('')).filter(({ type }) => type === 'remote')
  }

  /**
   * A cloud vault that has a folder but no records has lost its database. Its records come back from the cloud first,
   * and are then matched with the files. If the files were imported now, every page would be there twice.
   */
  private async awaitRecords(vault: Vault): Promise<void> {
    const { pages, folders } = await readStoredFiles(this.context, vault.id)
    if (!vault.filepath || pages.size + folders.size > 0) return
    this.toImport.delete(vault.id)
    this.context.$deviceService.folders.joinAfterSync(vault)
  }

  /** Whether the cloud has records of a vault from which this device has never fetched any. */
  async hasRecordsOf({ id, type }: Vault): Promise<boolean> {
    const { Vaults, configDatabase } = this.context.$deviceService
    const states = await readCloudStates(configDatabase, Vaults.tableName, [id])
    return type === 'remote' && isInCloud(states.get(id)) && (await this.databaseOf(id)?.sync.hasPulled()) === false
  }

  /**
   * Has the window say that the vault's content is still to come from the cloud. Otherwise an empty vault would look as
   * if everything were lost.
   */
  private async tellAwaited({ name: vaultId, sync }: VaultDatabase): Promise<void> {
    if (await sync.hasPulled()) return
    const tell = (isAwaited: boolean) =>
      this.context.emit('store', 'dispatch:vault/setVaultStatus', { vaultId, isAwaited })
    tell(true)
    void sync.cloudSyncPromise.then(() => tell(false))
  }

  /**
   * Imports what other programs have changed in the folder. The first pull would write over it, so this comes before.
   */
  private async importOnce(vault: Vault): Promise<void> {
    if (!this.toImport.delete(vault.id)) return
    await this.attempt(vault, 'import changes from', () =>
      this.context.$deviceService.folders.importLocalChanges(vault),
    )
  }

  /** Offline the first sync may never come, so no queue waits for it. */
  private connectVault(database: VaultDatabase): void {
    const { sync, name } = database
    // The vault is encrypted only after that: a pull brings encrypted what another device has encrypted, and a first
    // upload encrypts what it sends.
    sync
      .connectSync()
      .then(() => sync.untilSent())
      .then(() => this.context.$deviceService.sealing.encryptVault(name))
      .catch(reportUnlessClosed(`Vault ${name} could not be connected`))
    database.afterFirstSync ??= sync.cloudSyncPromise.then(() =>
      this.attempt(database.vault, 'wait for sync on', () => this.completeVault(database.name)),
    )
  }

  /** Work that needs the whole vault, as the other devices have it. */
  private async completeVault(vaultId: string): Promise<void> {
    await this.context.$deviceService.Migrations.migrateRemote(vaultId)
    await this.triggerIntegrationsSync(vaultId)
  }

  private async triggerIntegrationsSync(vaultId: string): Promise<void> {
    const { Integrations } = this.context.$deviceService
    for (const { id } of await Integrations.table(vaultId).list()) {
      this.context.emit('integrations', 'integrations manual run', { vaultId, id })
    }
  }

  /** A lost socket does not mean that the network is gone: it may have been refused, or blocked on its way. */
  private async checkNetwork(): Promise<void> {
    if (this.isOnline && !this.isOnBackground && !(await this.isReachable())) this.startNetworkCheck()
  }

  private async isReachable(): Promise<boolean> {
    return (await this.context.invoke('cloudService', 'cloud is online', {}).catch(() => false)) === true
  }

  /** The live sockets are connected again. Nothing was heard while they were not, so every connection starts anew. */
  private async reconnect(): Promise<void> {
    if (this.isOnBackground || this.websocketsOnline) return
    this.websocketsOnline = true
    await this.connectAnew()
  }

  private comeOnline(): void {
    clearInterval(this.onlineCheck)
    this.onlineCheck = undefined
    this.setOnline(true)
    void this.connectAllSync()
  }

  private setOnline(isOnline: boolean): void {
    this.isOnline = isOnline
    this.context.emit('store', 'dispatch:misc/isOnline', isOnline)
  }

  /** One vault's failure leaves the others alone. */
  private async attempt(vault: Vault, what: string, work: () => Promise<void>): Promise<void> {
    try {
      await work()
    } catch (cause) {
      if (cause instanceof DatabaseClosedError) return
      const error = new Error(`could not ${what} '${vault.type}' vault: hasFilepath: ${!!vault.filepath}`, { cause })
      console.error(error)
      this.context.emit('crashReport', 'trackError', error)
    }
  }

  private inTurn(vaultId: string, step: () => Promise<void>): Promise<void> {
    return this.vaultSteps
      .run([vaultId], step)
      .catch(reportUnlessClosed(`The sync of vault ${vaultId} is not as it should be`))
  }

  private next(step: () => Promise<void>): Promise<void> {
    return this.forAll(step).catch((error: unknown) => console.error('The cloud could not be (dis)connected', error))
  }
}
