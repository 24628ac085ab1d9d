import { runsInBrowser } from '@/shared/platform'
import type { StoredDocument, Vault } from '@/shared/records'
import { OWED_WRITES, type OwedWrite } from '../base/files/owedWrites'
import type { WorkerContext } from '../context'
import { Database } from '../layer/Database'
import { SharedTurns } from './SharedTurns'
import { DatabaseClosedError, reportUnlessClosed } from '../layer/errors'
import type { WriteOptions, WriteTransaction } from '../layer/Transaction'
import { DatabaseSync } from '../sync/DatabaseSync'
import { PathHistory } from './PathHistory'
import { createVaultSchema, FOLDER_STATE, TABLES_WITH_FILES } from './vaultSchema'
import { VaultPaths } from '../base/files/VaultPaths'

const PATIENCE_WITHOUT_FOLDER = 1000

interface Sealed {
  id: string
  encryptionKey?: string | null
}

/** Everything that belongs to one vault. It has the vault's id for its name. */
export class VaultDatabase extends Database {
  /** The file paths of the vault's records. */
  readonly paths: VaultPaths
  readonly pathHistory: PathHistory
  /** Lets no page be written while a folder is being moved. See `placing` in `BaseIndexedDB`. */
  readonly places = new SharedTurns()
  readonly sync: DatabaseSync
  /** Resolves after the first sync of a cloud vault, once somebody has asked for it. */
  afterFirstSync?: Promise<void>
  /**
   * The vault has just got its folder, or waits for its records to come back from the cloud. Until both are joined, it
   * does not use the folder: each file there would be imported as a new page, or each page get a new file beside its own.
   */
  awaitsJoin = false
  private starting: Promise<void> | null = null

  constructor(
    private stored: Vault,
    private readonly context: WorkerContext,
  ) {
    super(stored.id, createVaultSchema(stored))
    this.sync = new DatabaseSync(context, this, stored.id)
    this.paths = new VaultPaths(this, TABLES_WITH_FILES)
    this.pathHistory = new PathHistory(this, rows =>
      context.$deviceService.Documents.open(stored.id, rows as StoredDocument[]),
    )
    this.on('close', reason => this.report(new Error(`DB Closed ${reason}`)))
    context.$deviceService.storage.followVersion(this)
    // On the desktop a closed database is opened again by the next one who needs it.
    if (runsInBrowser(context.$config)) context.$deviceService.storage.follow(this, () => this.isWanted)
  }

  /** As it is stored now. */
  get vault(): Vault {
    return this.awaitsJoin ? { ...this.stored, filepath: null } : this.stored
  }

  set vault(vault: Vault) {
    if (!this.stored.filepath && vault.filepath) this.awaitsJoin = true
    this.stored = vault
  }

  get filepath(): string {
    return this.vault.filepath ?? ''
  }

  /** True also while it does not use it yet. */
  get hasFolder(): boolean {
    return Boolean(this.stored.filepath)
  }

  /** While the account's keys are locked, this refuses to open a cloud vault, and so all reading and writing. */
  override open(): Promise<void> {
    return this.isLocked ? Promise.reject(new DatabaseClosedError(this.name)) : super.open()
  }

  override write<Result>(
    tables: readonly string[],
    options: WriteOptions,
    work: (transaction: WriteTransaction) => Promise<Result>,
  ): Promise<Result> {
    if (options.parent || !this.pathHistory.covers(tables)) return super.write(tables, options, work)
    return super.write([...tables, FOLDER_STATE], options, async transaction => {
      const result = await work(transaction)
      await this.pathHistory.note(transaction)
      return result
    })
  }

  get isLocked(): boolean {
    return this.context.$deviceService.keys.locks(this.vault)
  }

  private get isWanted(): boolean {
    return !this.isLocked && this.context.$deviceService.vaultDatabases.list().includes(this)
  }

  /** Who has lost the passphrase must learn how many changes a log-out would lose. */
  countUnsent(): Promise<number> {
    return this.lookInside(async () => (await this.sync.listUnsent()).length)
  }

  /** Those with which its pages and folders are sealed. The account's key set opens them. */
  listEncryptionKeys(): Promise<string[]> {
    return this.lookInside(async () => {
      const rows = await Promise.all(['documents', 'projects'].map(name => this.table<Sealed>(name).list()))
      return rows.flat().flatMap(({ encryptionKey }) => encryptionKey ?? [])
    })
  }

  /** Works also while the vault is locked. */
  private async lookInside<Found>(look: () => Promise<Found>): Promise<Found> {
    await super.open()
    try {
      return await look()
    } finally {
      if (this.isLocked) await this.close()
    }
  }

  /** Starts the vault once: resolves when its records are in their present form and its changes are followed. */
  initialize(): Promise<void> {
    this.starting ??= this.start().catch((error: unknown) => {
      this.starting = null
      throw error
    })
    return this.starting
  }

  /** Resolves when the vault has started, whoever starts it. */
  get started(): Promise<void> {
    return this.starting ?? this.initialize()
  }

  /** Called when the vault leaves its folder, into which these files were still to be written. */
  async forgetOwedWrites(): Promise<void> {
    this.paths.refused.clear()
    await this.write([OWED_WRITES], {}, async transaction => {
      const table = transaction.table<OwedWrite>(OWED_WRITES)
      for (const { id } of await table.list()) {
        await table.delete(id)
        this.paths.hold(id, [])
      }
    })
  }

  /** Resolves when no start is under way any more. */
  async settled(): Promise<void> {
    await this.starting?.catch(() => {})
  }

  private async start(): Promise<void> {
    try {
      await this.open()
    } catch (cause) {
      if (this.isLocked) throw cause
      const error = new Error(`could not open database for vault '${this.name}'`, { cause })
      this.report(error)
      this.context.emit('toast', 'message', { message: 'The data of a vault could not be opened.' })
      throw error
    }
    void this.startRepositories()

    if (this.vault.type === 'local' && !this.vault.filepath) return this.askForFolder()
    await this.context.$deviceService.Migrations.migrateLocal(this.name)
  }

  private async startRepositories(): Promise<void> {
    const starts = this.context.$deviceService.vaultRepositories().map(async repository => {
      const report = reportUnlessClosed(`The table ${repository.tableName} of vault ${this.name} could not be indexed`)
      await repository.initialize(this.name).catch(report)
    })
    await Promise.all(starts)
    if (this.context.$config.platform === 'desktop') await this.initializeNotifications()
  }

  /** The window asks the user where the vault shall lie. */
  private askForFolder(): void {
    setTimeout(() => {
      if (this.vault.filepath) return
      this.context.emit('appEvents', 'emit', { event: 'force-filepath', data: this.vault })
    }, PATIENCE_WITHOUT_FOLDER)
  }

  /** The host reminds of the vault's events and tasks as the user has set it, once it has heard of all of them. */
  private async initializeNotifications(): Promise<void> {
    const { Documents, Integrations, LocalConfig } = this.context.$deviceService
    try {
      await Documents.unwrittenDays.tell(this.name)
      const [integrations, localConfig] = await Promise.all([
        Integrations.list(this.name),
        LocalConfig.listForHost(this.name),
      ])
      const settings = { vaultId: this.name, integrations, localConfig }
      this.context.emit('deviceService', 'notification:initialize', settings)
    } catch (error) {
      reportUnlessClosed(`The reminders of vault ${this.name} could not be set`)(error)
    }
  }

  private report(error: Error): void {
    console.error(error)
    this.context.emit('crashReport', 'trackError', error)
  }
}
