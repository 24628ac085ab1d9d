import { SyncStatusCode } from '@/shared/constants'
import type { Vault } from '@/shared/records'
import type { WorkerContext } from '../context'

const CHECK_INTERVAL = 5000

/** Follows the network and keeps the databases connected to the cloud while it can be reached. */
export class CloudConnection {
  private isOnline = false
  private isOnBackground = false
  private websocketsOnline = false
  private onlineCheck: ReturnType<typeof setInterval> | undefined
  private lastStep: Promise<void> = Promise.resolve()

  constructor(private readonly context: WorkerContext) {}

  registerNetworkHandlers(): void {
    const { on } = this.context
    on('network:offline', () => this.startNetworkCheck())
    on('network:online', () => {
      if (this.isOnBackground || this.isOnline) return
      this.setOnline(true)
      void this.connectAllSync()
    })
    on('network:websockets:online', () => void this.reconnect())
    on('network:websockets:offline', () => (this.websocketsOnline = false))
    on('device:pause', () => {
      this.isOnBackground = true
      void this.disconnectAllSync()
    })
    on('device:resume', () => {
      this.isOnBackground = false
      void this.connectAllSync()
    })
  }

  /** Asks again and again until the cloud can be reached. */
  startNetworkCheck(): void {
    this.isOnline = false
    if (this.onlineCheck !== undefined || this.context.$config.platform === 'mobile') return
    this.onlineCheck = setInterval(() => {
      if (!navigator.onLine) return
      this.setOnline(true)
      void this.connectAllSync()
    }, CHECK_INTERVAL)
  }

  /** The configuration first: it tells which vaults there are. Without the user's keys their vaults stay apart. */
  async initializeSync(): Promise<void> {
    const { sync, keys } = this.context.$deviceService
    if (!sync) return
    await sync.connectConfiguration()
    if (keys && !keys.isEncryptionUnlocked && (await keys.isEncryptionEnabledForUser())) {
      return this.context.emit('appEvents', 'emit', { event: 'encryption:passphrase' })
    }
    await this.initializeVaultsSync()
  }

  async initializeVaultsSync(): Promise<void> {
    const { sync, vaults, folders, Migrations } = this.context.$deviceService
    if (!sync) return
    await this.forEachRemoteVault(async vault => {
      await vaults.register(vault).initialize()
      await this.attempt(vault, 'import changes from', () => folders.importLocalChanges(vault))
      await this.attempt(vault, 'register protocol for', () => sync.registerVault(vault.id))
      await this.attempt(vault, 'migrate', () => Migrations.migrateRemote(vault.id))
    })
  }

  connectAllSync(): Promise<void> {
    return this.next(async () => {
      const { sync, keys } = this.context.$deviceService
      if (!sync || !(await this.context.$deviceService.account.getUser())) return
      await sync.connectConfiguration()
      if (keys && !keys.isEncryptionUnlocked && (await keys.isEncryptionEnabledForUser())) return
      await this.forEachRemoteVault(vault =>
        this.attempt(vault, 'connect', () =>
          this.context.$deviceService.vaults.inTurn(vault.id, () => sync.connectVault(vault.id)),
        ),
      )
    })
  }

  disconnectAllSync(): Promise<void> {
    return this.next(async () => {
      const { sync } = this.context.$deviceService
      if (!sync) return
      const vaults = this.forEachRemoteVault(vault =>
        this.attempt(vault, 'disconnect', () => this.disconnectSync(vault)),
      )
      await Promise.all([sync.disconnectConfiguration(), vaults])
    })
  }

  /** Without a vault: the configuration. */
  async disconnectSync(vault?: Pick<Vault, 'id'>, deleteNodes = false): Promise<void> {
    const { sync, vaults } = this.context.$deviceService
    if (!vault?.id) return sync?.disconnectConfiguration()
    await vaults.inTurn(vault.id, async () => sync?.disconnectVault(vault.id, deleteNodes))
  }

  async isVaultConnected(vaultId: string): Promise<boolean> {
    const { Vaults, sync } = this.context.$deviceService
    const vault = await Vaults.retrieve('', vaultId)
    if (!vault || vault.type === 'local') return vault !== null
    const status = await sync?.statusOf(vaultId)
    return status === SyncStatusCode.ONLINE || status === SyncStatusCode.SYNCING
  }

  /** Those of this device first. */
  async connectedVaults(): Promise<Vault[]> {
    const vaults = await this.context.$deviceService.Vaults.list('')
    const isConnected = await Promise.all(vaults.map(({ id }) => this.isVaultConnected(id)))
    const connected = vaults.filter((_vault, index) => isConnected[index])
    return [...connected.filter(({ type }) => type === 'local'), ...connected.filter(({ type }) => type === 'remote')]
  }

  /** Live sockets are new: whatever was connected before may have missed something. */
  private async reconnect(): Promise<void> {
    if (this.isOnBackground || this.websocketsOnline) return
    this.websocketsOnline = true
    this.setOnline(false)
    await this.disconnectAllSync()
    this.setOnline(true)
    await this.connectAllSync()
  }

  private setOnline(isOnline: boolean): void {
    this.isOnline = isOnline
    if (isOnline) {
      clearInterval(this.onlineCheck)
      this.onlineCheck = undefined
    }
    this.context.emit('store', 'dispatch:misc/isOnline', isOnline)
  }

  private async forEachRemoteVault(work: (vault: Vault) => Promise<void>): Promise<void> {
    const vaults = await this.context.$deviceService.Vaults.list('')
    await Promise.all(vaults.filter(({ type }) => type === 'remote').map(work))
  }

  /** One vault's failure leaves the others alone. */
  private async attempt(vault: Vault, what: string, work: () => Promise<void>): Promise<void> {
    try {
      await work()
    } catch (cause) {
      const error = new Error(`could not ${what} '${vault.type}' vault: hasFilepath: ${!!vault.filepath}`, { cause })
      console.error(error)
      this.context.emit('crashReport', 'trackError', error)
    }
  }

  /** Connecting and disconnecting everything never overlap. */
  private next(step: () => Promise<void>): Promise<void> {
    const result = this.lastStep.then(step)
    this.lastStep = result.catch((error: unknown) => console.error('The cloud could not be (dis)connected', error))
    return this.lastStep
  }
}
