import { runsInBrowser } from '@/shared/platform'
import type { StorageTrouble } from '@/shared/records'
import type { CommonFields } from '../base/Fields'
import type { WorkerContext } from '../context'
import type { Database } from '../layer/Database'
import { isOutdated } from '../layer/errors'
import type { SyncedRecord } from '../sync/services/SyncableService'

/** Milliseconds. */
const PAUSE = 1000

/**
 * A browser may close databases, or throw away what they hold, for example when the disk is full. This opens them
 * again, and has the window say for how long nothing can be saved. The window still knows what was thrown away, and is
 * asked for it.
 */
export class StorageWatch {
  /** The closed databases. Null stands for one that is about to be open again. */
  private readonly closed = new Map<Database, StorageTrouble | null>()
  private isEmptied = false
  /** Why the last save was not stored. */
  private refusal: StorageTrouble | null = null
  private told: StorageTrouble | null = null

  constructor(private readonly context: WorkerContext) {}

  /** Whether a database is being opened again, so that what cannot be saved now can be saved soon. */
  get isReopening(): boolean {
    return [...this.closed.values()].some(trouble => trouble !== 'outdated')
  }

  /** Whether it was closed unasked, so that only this may open it again. Another tab may be about to delete it. */
  hasTaken(database: Database): boolean {
    return this.closed.has(database)
  }

  /** Has the window say that a newer version has written the database. All that is done there would be lost. */
  followVersion(database: Database): void {
    database.on('newer', () => this.context.emit('store', 'dispatch:storage/setTrouble', 'newer'))
  }

  /** To be called with null when changes can be saved again. */
  noteRefusal(reason: 'full' | 'refused' | null): void {
    const isOver = this.refusal && !reason
    this.refusal = reason
    this.tell()
    // What the sync could not store has ended it, or has it wait for minutes.
    const { cloud } = this.context.$deviceService
    if (isOver && cloud.isOnline) void cloud.connectAnew()
  }

  /** What finds no room in a cloud vault is sent to the cloud all the same. */
  sendUnstored(vaultId: string, table: string, records: CommonFields[]): void {
    const { vaultDatabases, cloud } = this.context.$deviceService
    const database = vaultDatabases.getVaultDatabase(vaultId)
    if (database?.vault.type !== 'remote' || !cloud.isCompatible) return
    void database.sync.sendUnstored(table, records as SyncedRecord[]).then(areSent => {
      this.context.emit('store', 'dispatch:storage/setSent', areSent)
    })
  }

  /** A database that is not wanted any more stays closed. */
  follow(database: Database, isWanted: () => boolean = () => true): void {
    database.on('close', (reason, isBeingDeleted) => {
      console.warn(`Database ${database.name} was closed: ${reason}`)
      this.closed.set(database, null)
      // Another tab that deletes the vault says so a moment later. Then the database is not wanted any more.
      if (isBeingDeleted) setTimeout(() => void this.reopen(database, isWanted), PAUSE)
      else void this.reopen(database, isWanted)
    })
    database.on('emptied', () => {
      this.isEmptied = true
      this.askForContents()
    })
  }

  /** On a full disk that takes several attempts. */
  private async reopen(database: Database, isWanted: () => boolean): Promise<void> {
    for (let attempt = 1; isWanted(); attempt++) {
      try {
        await database.open()
        break
      } catch (error) {
        if (attempt === 1) this.report(error)
        this.closed.set(database, isOutdated(error) ? 'outdated' : 'closed')
        this.tell()
        if (isOutdated(error)) return
        await new Promise(resolve => setTimeout(resolve, PAUSE))
      }
    }
    this.closed.delete(database)
    this.tell()
    this.askForContents()
  }

  private tell(): void {
    const troubles = runsInBrowser(this.context.$config) ? [...this.closed.values()] : []
    const trouble = troubles.find(found => found === 'outdated') ?? this.refusal ?? troubles.find(Boolean) ?? null
    if (trouble === this.told) return
    this.told = trouble
    this.context.emit('store', 'dispatch:storage/setTrouble', trouble)
  }

  /** Asks once, when all databases are open: the account has to be stored before the vaults that belong to it. */
  private askForContents(): void {
    if (!this.isEmptied || this.isReopening) return
    this.isEmptied = false
    if (!runsInBrowser(this.context.$config)) return
    this.context.emit('appEvents', 'emit', { event: 'storage-emptied' })
  }

  private report(error: unknown): void {
    console.error(error)
    this.context.emit('crashReport', 'trackError', error)
  }
}
