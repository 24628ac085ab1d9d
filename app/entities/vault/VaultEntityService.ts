import type { LeavingOutcome } from '@/shared/bus/requests/database'
import { longestTransfer } from '@/shared/cloud/contract'
import { CloudVaultState, DatabaseOperation, IntegrationsOperation, ServiceKey } from '@/shared/constants'
import type { Vault } from '@/shared/records'
import { isInsideFolder } from '@/shared/vaultFolder'
import {
  ClosedStorage,
  useAuthStore,
  useDocumentStore,
  useFolderStore,
  useIntegrationDataStore,
  useOnboardingStore,
  useRootStore,
  useUserStore,
  useVaultStore,
  useViewStore,
  type NewVaultConfig,
  type VaultTarget,
  type WindowVault,
} from '@/store'
import { EntityController } from '../EntityController'

const MOST_SAME_NAMES = 20

type Place = Pick<NewVaultConfig, 'filepath' | 'openExisting'>

/**
 * Thrown when the folder of a new vault would lie in that of another one, or around it. Its pages would then belong to
 * both.
 */
export class VaultInVault extends Error {}

/** Starts the window's vaults, makes new ones, and moves a vault between the cloud and a folder on disk. */
export class VaultEntityService extends EntityController<WindowVault> {
  protected override readonly dbTable = 'vaults'

  protected get store() {
    return useVaultStore()
  }

  get active(): WindowVault | null {
    return this.store.active
  }
  get isLocal(): boolean {
    return this.active?.type === 'local'
  }
  get isRemote(): boolean {
    return this.active?.type === 'remote'
  }

  get pagesLoaded(): boolean {
    return useDocumentStore().isLoaded
  }
  get viewsLoaded(): boolean {
    return useViewStore().isLoaded
  }
  get foldersLoaded(): boolean {
    return useFolderStore().isLoaded
  }
  get integrationsLoaded(): boolean {
    return useIntegrationDataStore().isLoaded
  }

  /** Whether what the database has is here. An import may still add to it, and integrations may still be loading. */
  isVaultLoaded(): boolean {
    return useDocumentStore().isRead && this.viewsLoaded && this.foldersLoaded
  }

  activate(target: VaultTarget): Promise<void> {
    return this.store.activate(target)
  }

  /** A cloud vault of an account with end-to-end encryption. */
  isSealed({ type }: Vault): boolean {
    return type === 'remote' && Boolean(useAuthStore().user?.privateKeys)
  }

  /** Whether the key that opens sealed vaults has been given in this run of the window. */
  async didRestoreSessionKey(callerContext: string): Promise<boolean> {
    const operation = DatabaseOperation.DID_RESTORE_SESSION_KEY
    return (await this.context.serviceRegistry.invoke(ServiceKey.DATABASE, operation, { callerContext })) === true
  }

  /** Opens a vault that the person chose. A locked one asks for the passphrase, and without it nothing follows. */
  async select(vault: Vault, afterwards?: () => Promise<void>): Promise<void> {
    const { encryption, serviceRegistry } = this.context
    const enter = () => this.activate(vault.id).then(afterwards)
    if (!this.isSealed(vault) || (await this.didRestoreSessionKey('entities/vault select'))) return enter()

    encryption.openPassphraseModal(() => {
      serviceRegistry.emit(ServiceKey.DATABASE, DatabaseOperation.INITIALIZE_VAULTS_SYNC, {})
      void enter()
    })
  }

  /** Runs once when the window starts, and ends with the last vault open, or on the way to a first one. */
  async initialize(): Promise<void> {
    await this.initializeConfigDB()
    if (this.context.config.baseUrl) await useUserStore().checkForUpdate()
    if (await this.dbHasVaults()) {
      const { encryption, serviceRegistry, workers } = this.context
      const isUnlocked = await encryption.restoreKeyFromSession()
      // Asks for the passphrase now. The database would do so only when the cloud has answered, or has failed to.
      if (!isUnlocked && encryption.isEncryptionEnabled()) this.context.events.emit('encryption:passphrase')
      workers.integrations.emit(IntegrationsOperation.START, {})
      serviceRegistry.emit(ServiceKey.DATABASE, DatabaseOperation.INITIALIZE_AVAILABE_VAULTS)
    }
    await this.store.initialize()
  }

  async initializeConfigDB(): Promise<void> {
    const asked = { callerContext: 'entities/vault initializeConfigDB' }
    const { serviceRegistry } = this.context
    const isOpen = await serviceRegistry.invoke(
      ServiceKey.DATABASE,
      DatabaseOperation.INITIALIZE_CONFIG_DATABASE,
      asked,
    )
    if (isOpen === false) throw new ClosedStorage('The configuration could not be opened')
  }

  async dbHasVaults(): Promise<boolean> {
    return (await this.context.workers.database.list('', 'vaults')).length > 0
  }

  async createVaultFolder(path: string): Promise<void> {
    await window.devicedriver?.Vault.createRootFolder({ path })
  }

  syncToDisk(vaultId: string): void {
    const vault = this.byId(vaultId)
    if (vault) this.tellDatabase(DatabaseOperation.SYNC_CONTENT_TO_DEVICE, vaultId, { vault })
  }

  removeFilepathFromEntities(vaultId: string): void {
    this.tellDatabase(DatabaseOperation.REMOVE_FILEPATH_FROM_ENTITIES, vaultId, { vaultId })
  }

  async turnOnCloudSync(vaultId: string): Promise<unknown> {
    if (useUserStore().user?.privateKeys) {
      await this.askDatabase(DatabaseOperation.ENABLE_ENCRYPTION_ON_VAULT, vaultId)
    }
    return this.askDatabase(DatabaseOperation.REGISTER_SYNC_PROTOCOL, vaultId)
  }

  /** Images that are only in the cloud are fetched first, for as long as that takes. */
  async turnOffCloudSync(vaultId: string): Promise<LeavingOutcome> {
    const operation = DatabaseOperation.UNREGISTER_SYNC_PROTOCOL
    const outcome = await this.askDatabase(operation, vaultId, longestTransfer)
    return outcome as LeavingOutcome
  }

  /** Makes the vault that the onboarding's choices describe and opens it. Only a new folder gets starter pages. */
  async createNewVault(source: string): Promise<Vault> {
    const onboarding = useOnboardingStore()
    const choices = { ...onboarding.config }
    const { filepath, openExisting } = choices
    const known = openExisting && filepath ? await this.openKnown(filepath) : undefined
    if (known) {
      onboarding.clear()
      return known
    }

    if (this.wouldShareFiles(choices)) throw new VaultInVault('The folder of a new vault lies in another one')
    const vault = await this.newVault(choices)
    // Says at once that files are being read, so that a search waits for them even before the database reports the
    // first ones.
    if (choices.openExisting) {
      const deviceStatus = { state: CloudVaultState.IMPORTING_NEW_VAULT, info: {} }
      this.store.setVaultStatus({ vaultId: vault.id, deviceStatus, isImporting: true })
    }
    await this.store.update({ ...vault, status: 'new' })
    await this.store.activate({ id: vault.id, redirect: false })
    // Calendars are stored in the vault that is open, so this comes after `activate`.
    await this.connectCalendars(vault.id, choices).catch((error: unknown) => {
      console.error('The calendars of a new vault were not connected', error)
      this.context.utils.showMiscNotification('The calendar could not be connected')
    })
    if (choices.openExisting) this.loadExistingFolder(vault.id)
    else await this.fillNewFolder(vault)

    onboarding.clear()
    const sourceMeta = vault.type === 'remote' ? 'Remote' : 'Local'
    this.context.tracking.trackEventV2('Vault', { action: 'Create', source, sourceMeta })
    return vault
  }

  /**
   * Opens the vault that has this folder already, or whose missing folder it is. Two vaults in one folder would take each
   * other's files for changes from outside.
   */
  async openKnown(folder: string): Promise<Vault | undefined> {
    const id = this.wouldShareFiles({ filepath: folder, openExisting: true }) ? null : await this.findMoved(folder)
    const vault = this.store.list.find(known => known.filepath === folder || known.id === id)
    if (vault) await this.store.activate({ id: vault.id, redirect: false })
    return vault
  }

  private findMoved(filepath: string): Promise<unknown> {
    const asked = { filepath, callerContext: 'entities/vault findMoved' }
    return this.context.serviceRegistry.invoke(ServiceKey.DATABASE, DatabaseOperation.FIND_MOVED_VAULT, asked)
  }

  /** Whether a folder belongs to a vault or lies in one. The pages of a new vault there would belong to both. */
  isInVault(path: string): boolean {
    const { sep } = this.context.config
    return this.store.list.some(
      ({ filepath }) => filepath && (filepath === path || isInsideFolder(path, filepath, sep)),
    )
  }

  private wouldShareFiles({ filepath: place, openExisting }: Place): boolean {
    if (!place) return false
    const { sep } = this.context.config
    const isAround = ({ filepath }: Vault) => Boolean(filepath && isInsideFolder(filepath, place, sep))
    return this.isInVault(place) || (openExisting && this.store.list.some(isAround))
  }

  private async newVault({ name, color, type, filepath, openExisting }: NewVaultConfig): Promise<Vault> {
    const now = new Date().toISOString()
    const folder = filepath && !openExisting ? await this.createFolder(filepath, name) : filepath
    return { id: crypto.randomUUID(), name, color, type, filepath: folder, createdAt: now, updatedAt: now }
  }

  /**
   * Makes the folder for a new vault inside the chosen one: "Notes", or "Notes 2" if there is something in that.
   * Everything that lies in the folder becomes part of the vault.
   */
  private async createFolder(parent: string, vaultName: string): Promise<string> {
    const base = vaultName.trim() || 'New Vault'
    for (let count = 1; count <= MOST_SAME_NAMES; count++) {
      const name = count === 1 ? base : `${base} ${count}`
      const folder = parent.replace(/[\\/]$/, '') + this.context.config.sep + name
      // A vault may have this folder although it is missing now. It would write its pages into the new one.
      if (this.isInVault(folder)) continue
      const created = await window.hostBridge?.createFolder(parent, name)
      if (created) return created
      if (await this.isEmptyFolder(folder)) return folder
    }
    throw new Error('The folder of the new vault could not be made')
  }

  private async isEmptyFolder(path: string): Promise<boolean> {
    try {
      return (await window.devicedriver?.Vault.isFolderEmpty({ path })) ?? false
    } catch {
      return false
    }
  }

  private async connectCalendars(vaultId: string, choices: NewVaultConfig): Promise<void> {
    const { icsIntegration, appleCalendar } = this.context.entities
    if (choices.ICSUrl !== null) await icsIntegration.createFromUrl(choices.ICSUrl, vaultId)
    if (choices.appleCalendarAccess !== null) await appleCalendar.createIntegration(vaultId)
  }

  /** Nobody waits: the pages appear one after another. */
  private loadExistingFolder(vaultId: string): void {
    this.tellDatabase(DatabaseOperation.LOAD_NEW_VAULT, vaultId, { vaultId })
  }

  private async fillNewFolder({ id, filepath }: Vault): Promise<void> {
    if (filepath) await this.askDatabase(DatabaseOperation.LOAD_NEW_VAULT, id)
    await useRootStore().createOnboarding(id)
  }

  private askDatabase(operation: string, vaultId: string, timeout?: number): Promise<unknown> {
    return this.context.workers.database.invoke(operation, this.requestFor(operation, vaultId), timeout)
  }

  private tellDatabase(operation: string, vaultId: string, payload: object): void {
    this.context.workers.database.emit(operation, { ...this.requestFor(operation, vaultId), payload })
  }

  private requestFor(operation: string, vaultId: string) {
    return { vaultId, payload: { vaultId }, callerContext: `entities/vault ${operation}` }
  }
}
