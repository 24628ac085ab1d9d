import type { RuntimeConfig } from '@/shared/config'
import { CloudVaultState } from '@/shared/constants'
import type { Vault } from '@/shared/records'
import type { BaseIndexedDB, ProgressEmitter } from './base/BaseIndexedDB'
import { IdleTime } from './base/IdleTime'
import type { DatabaseComms, WorkerContext } from './context'
import { Account } from './controller/Account'
import { AssistantContent } from './controller/AssistantContent'
import { CloudConnection } from './controller/CloudConnection'
import { FolderKeeper } from './controller/FolderKeeper'
import { VaultLifecycle } from './controller/VaultLifecycle'
import { ConfigDatabase } from './databases/ConfigDatabase'
import { StorageWatch } from './databases/StorageWatch'
import { VaultDatabases } from './databases/VaultDatabases'
import { AccountKeys } from './keys/AccountKeys'
import { VaultSealing } from './keys/VaultSealing'
import { MigrationsIndexedDB } from './migrations/MigrationsIndexedDB'
import { AppSettingsIndexedDB } from './repositories/AppSettingsIndexedDB'
import { DocumentsIndexedDB } from './repositories/DocumentsIndexedDB'
import { EventsIndexedDB } from './repositories/EventsIndexedDB'
import { GoogleCalendarEventsIndexedDB } from './repositories/GoogleCalendarEventsIndexedDB'
import { ImageDataIndexedDB } from './repositories/ImageDataIndexedDB'
import { ImagesIndexedDB } from './repositories/ImagesIndexedDB'
import { IntegrationsDataIndexedDB } from './repositories/IntegrationsDataIndexedDB'
import { IntegrationsIndexedDB } from './repositories/IntegrationsIndexedDB'
import { LocalConfigIndexedDB } from './repositories/LocalConfigIndexedDB'
import { LocalConflictsIndexedDB } from './repositories/LocalConflictsIndexedDB'
import { ProjectsIndexedDB } from './repositories/ProjectsIndexedDB'
import { RecoveryKeysIndexedDB } from './repositories/RecoveryKeysIndexedDB'
import { SessionDataIndexedDB } from './repositories/SessionDataIndexedDB'
import { TasksIndexedDB } from './repositories/TasksIndexedDB'
import { UsersIndexedDB } from './repositories/UsersIndexedDB'
import { VaultsIndexedDB } from './repositories/VaultsIndexedDB'
import { VersionsIndexedDB } from './repositories/VersionsIndexedDB'
import { ViewsIndexedDB } from './repositories/ViewsIndexedDB'
import { ShownEvents } from './sharing/ShownEvents'

export type AnyRepository = BaseIndexedDB<{ id: string }>

/** Gives the repository of a kind of records. */
export interface RepositoryResolver {
  resolve(kind: string): AnyRepository | null
}

declare module './context' {
  interface DatabaseServices extends DatabaseController {}
}

/**
 * Holds the databases and their repositories, and answers what concerns whole vaults. Everything in this worker reaches
 * it as `$deviceService` of the context.
 */
export class DatabaseController {
  readonly context: WorkerContext
  readonly storage: StorageWatch
  readonly configDatabase: ConfigDatabase
  readonly vaultDatabases: VaultDatabases
  readonly vaults: VaultLifecycle
  readonly folders: FolderKeeper
  readonly cloud: CloudConnection
  readonly account: Account
  readonly assistantContent: AssistantContent
  readonly keys: AccountKeys
  readonly sealing: VaultSealing
  readonly shownEvents: ShownEvents
  readonly idleTime = new IdleTime()

  readonly Projects: ProjectsIndexedDB
  readonly Documents: DocumentsIndexedDB
  readonly GoogleCalendarEventsIndexedDB: GoogleCalendarEventsIndexedDB
  readonly IntegrationsDataIndexedDB: IntegrationsDataIndexedDB
  readonly Events: EventsIndexedDB
  readonly LocalConfig: LocalConfigIndexedDB
  readonly Tasks: TasksIndexedDB
  readonly Images: ImagesIndexedDB
  readonly ImageData: ImageDataIndexedDB
  readonly LocalConflicts: LocalConflictsIndexedDB
  readonly Migrations: MigrationsIndexedDB
  readonly Vaults: VaultsIndexedDB
  readonly Integrations: IntegrationsIndexedDB
  readonly Users: UsersIndexedDB
  readonly SessionData: SessionDataIndexedDB
  readonly RecoveryKeys: RecoveryKeysIndexedDB
  readonly Views: ViewsIndexedDB
  readonly Versions: VersionsIndexedDB
  readonly AppSettings: AppSettingsIndexedDB

  constructor(comms: DatabaseComms, config: RuntimeConfig) {
    const sep = config.os === 'windows' ? '\\' : '/'
    const context: WorkerContext = { ...comms, $config: { ...config, sep }, $deviceService: this }
    this.context = context
    this.storage = new StorageWatch(context)
    this.configDatabase = new ConfigDatabase(context)
    this.vaultDatabases = new VaultDatabases(context)
    this.vaults = new VaultLifecycle(context)
    this.folders = new FolderKeeper(context)
    this.cloud = new CloudConnection(context)
    this.account = new Account(context)
    this.assistantContent = new AssistantContent(context)
    this.keys = new AccountKeys(context)
    this.sealing = new VaultSealing(context)
    this.shownEvents = new ShownEvents(context)
    this.cloud.registerNetworkHandlers()

    this.Projects = new ProjectsIndexedDB(context)
    this.Documents = new DocumentsIndexedDB(context)
    this.GoogleCalendarEventsIndexedDB = new GoogleCalendarEventsIndexedDB(context)
    this.IntegrationsDataIndexedDB = new IntegrationsDataIndexedDB(context)
    this.Events = new EventsIndexedDB(context)
    this.LocalConfig = new LocalConfigIndexedDB(context)
    this.Tasks = new TasksIndexedDB(context)
    this.Images = new ImagesIndexedDB(context)
    this.ImageData = new ImageDataIndexedDB(context)
    this.LocalConflicts = new LocalConflictsIndexedDB(context)
    this.Migrations = new MigrationsIndexedDB(context)
    this.Vaults = new VaultsIndexedDB(context)
    this.Integrations = new IntegrationsIndexedDB(context)
    this.Users = new UsersIndexedDB(context)
    this.SessionData = new SessionDataIndexedDB(context)
    this.RecoveryKeys = new RecoveryKeysIndexedDB(context)
    this.Views = new ViewsIndexedDB(context)
    this.Versions = new VersionsIndexedDB(context)
    this.AppSettings = new AppSettingsIndexedDB(context)
  }
  /** Opens the configuration, if it can, and makes its vaults known; what others did in their folders follows. */
  async initializeVelnorConfigDB(): Promise<boolean> {
    if (!(await this.configDatabase.initialize())) return false
    await this.keys.refresh()
    this.Vaults.registerVaultSync()
    this.AppSettings.registerLocalSync('')
    await this.configDatabase.getActiveVault()

    const vaults = await this.Vaults.list('')
    for (const vault of vaults) this.vaults.register(vault)
    this.context.emit('appEvents', 'emit', { event: 'vaults-initialized' })
    void this.account.checkEncryptionKeys()
    for (const vault of vaults) if (vault.type === 'local') void this.importAtStart(vault)
    this.cloud.start(vaults)
    return true
  }

  async initializeAvailableVaults(): Promise<void> {
    await this.vaults.initializeAvailable(await this.Vaults.list(''))
  }

  /** Of a vault database, those that follow its changes. */
  vaultRepositories(): AnyRepository[] {
    const { Tasks, Projects, Events, Images, Documents, Integrations, LocalConflicts, Views, Versions } = this
    const { GoogleCalendarEventsIndexedDB: googleEvents, IntegrationsDataIndexedDB: items } = this
    const repositories = [Tasks, Projects, Events, Images, Documents, Integrations, LocalConflicts, googleEvents, items]
    return [...repositories, Views, Versions]
  }

  dbResolver(): RepositoryResolver {
    const repositories: Record<string, unknown> = {
      document: this.Documents,
      event: this.Events,
      folder: this.Projects,
      image: this.Images,
      task: this.Tasks,
      vault: this.Vaults,
      user: this.Users,
      integration_data: this.IntegrationsDataIndexedDB,
    }
    return { resolve: kind => (repositories[kind] as AnyRepository | undefined) ?? null }
  }

  /** The window shows the course of an import beside the vault. */
  registerProgressListeners(reporter: ProgressEmitter, state: CloudVaultState): void {
    const report = (reported: CloudVaultState, { vaultId, ...info }: { vaultId: string }) => {
      const deviceStatus = { state: reported, info }
      this.context.emit('store', 'dispatch:vault/setVaultStatus', { vaultId, deviceStatus })
    }
    reporter.on('progress', event => report(state, event))
    reporter.on('complete', event => report(CloudVaultState.OKAY, event))
  }

  /**
   * A failure concerns this vault alone. Comparing thousands of files keeps the engine busy, so the first pages of the
   * window come before it.
   */
  private async importAtStart(vault: Vault): Promise<void> {
    try {
      await this.folders.importLocalChanges(vault, () => this.idleTime.comeSoon())
    } catch (cause) {
      const hasFilepath = Boolean(vault.filepath)
      const message = `could not import changes from '${vault.type}' vault: hasFilepath: ${hasFilepath}`
      const error = new Error(message, { cause })
      console.error(error)
      this.context.emit('crashReport', 'trackError', error)
    }
  }
}
