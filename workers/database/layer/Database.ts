import { deleteDB, openDB, unwrap } from 'idb'
import type { ChangeRecord } from '@/shared/records'
import { createTurns } from '@/shared/timing'
import { ChangeLog } from './changeLog/ChangeLog'
import type { IncomingMessage } from './changeLog/NodeMessages'
import { Connection } from './Connection'
import { DatabaseClosedError, isOutdated } from './errors'
import { applySchema, toEngineVersion, type DatabaseSchema } from './schema'
import type { Page, TableReader } from './Table'
import type { ReadTransaction, WriteOptions, WriteTransaction } from './Transaction'

export interface DatabaseEvents {
  /** Committed changes of all windows and devices, in their order and at most 1000. `partial` when more may follow. */
  changes: (changes: ChangeRecord[], partial: boolean) => void
  /** The instance that led before is gone, and this one leads now. */
  takeover: () => void
  /** From another open instance of the database. */
  message: (message: IncomingMessage) => void
  opened: () => void
  /** It is about to be closed, by whomever. */
  closing: () => void
  /** The database was closed by someone else than its user, who perhaps is about to delete it. */
  close: (reason: string, isBeingDeleted: boolean) => void
  /** What it held is gone, and it was opened as a new one. */
  emptied: () => void
  /** A newer version of the application has written it, and this one was never able to open it. */
  newer: () => void
}

/** One named database with its change log. It stays closed until it is opened; what arrives while it opens waits. */
export class Database {
  readonly changeLog: ChangeLog
  private opened: Promise<Connection> | null = null
  private readonly disconnectInTurn = createTurns()
  private hasOpened = false
  private wasClosed = false
  /** The last change that this instance has committed, while nobody has committed a later one. */
  private latest: ChangeRecord | null = null
  private readonly listeners: { [Name in keyof DatabaseEvents]: Set<DatabaseEvents[Name]> } = {
    changes: new Set(),
    takeover: new Set(),
    message: new Set(),
    opened: new Set(),
    closing: new Set(),
    close: new Set(),
    emptied: new Set(),
    newer: new Set(),
  }

  constructor(
    readonly name: string,
    readonly schema: DatabaseSchema,
  ) {
    this.changeLog = new ChangeLog(name, {
      changes: (changes, partial) => {
        if (changes.some(({ rev = 0 }) => rev > (this.latest?.rev ?? 0))) this.latest = null
        this.raise('changes', changes, partial)
      },
      takeover: () => this.raise('takeover'),
      message: message => this.raise('message', message),
      outOfSync: reason => this.closeUnasked(reason),
    })
  }

  get isOpen(): boolean {
    return this.hasOpened
  }

  /** Somebody has closed it, and nobody has opened it since. */
  get isClosed(): boolean {
    return this.wasClosed && !this.opened
  }

  async open(): Promise<void> {
    if (!this.opened) {
      const opening = this.connect()
      this.opened = opening
      opening.then(
        () => {
          this.hasOpened = this.opened === opening
          if (this.hasOpened) this.raise('opened')
          if (this.hasOpened && this.changeLog.isAnew) this.raise('emptied')
        },
        () => (this.opened = this.opened === opening ? null : this.opened),
      )
    }
    await this.opened
  }

  close(): Promise<void> {
    const { opened } = this
    if (this.hasOpened) this.raise('closing')
    this.wasClosed = true
    this.opened = null
    this.hasOpened = false
    this.latest = null
    return opened ? this.disconnectInTurn(() => this.disconnect(opened)) : this.disconnectInTurn.settled()
  }

  async delete(): Promise<void> {
    await this.close()
    await deleteDB(this.name)
  }

  async read<Result>(
    tables: readonly string[],
    work: (transaction: ReadTransaction) => Promise<Result>,
  ): Promise<Result> {
    return (await this.connection()).read(tables, work)
  }

  /** Commits when the work resolves, undoes everything when it rejects. */
  async write<Result>(
    tables: readonly string[],
    options: WriteOptions,
    work: (transaction: WriteTransaction) => Promise<Result>,
  ): Promise<Result> {
    const { parent } = options
    if (parent) {
      if (!parent.covers(tables)) throw new Error(`The transaction on ${this.name} does not cover ${tables.join(', ')}`)
      return parent.nested(work)
    }
    const { result, changes } = await (await this.connection()).write(tables, options, work)
    if (changes.length > 0) {
      this.latest = changes.at(-1)!
      this.changeLog.announce(changes)
    }
    return result
  }

  /**
   * The row if it is the one that was written last, and else null. While somebody types, one page is saved again and
   * again, and this spares reading it.
   */
  lastWritten<Row>(table: string, key: string): Row | null {
    const { latest } = this
    return latest?.table === table && latest.key === key && latest.obj ? ({ ...latest.obj } as Row) : null
  }

  /** Reads, each in a transaction of its own. */
  table<Row>(name: string): TableReader<Row> {
    const read = <Result>(work: (table: TableReader<Row>) => Promise<Result>) =>
      this.read([name], transaction => work(transaction.table<Row>(name)))
    return {
      get: key => read(table => table.get(key)),
      getMany: keys => read(table => table.getMany(keys)),
      getExisting: keys => read(table => table.getExisting(keys)),
      list: (page?: Page) => read(table => table.list(page)),
      listSingly: page => read(table => table.listSingly(page)),
      listByIndex: (index, values) => read(table => table.listByIndex(index, values)),
      listByPrefix: (index, prefix) => read(table => table.listByPrefix(index, prefix)),
      listKeys: page => read(table => table.listKeys(page)),
      listIndexed: index => read(table => table.listIndexed(index)),
      count: index => read(table => table.count(index)),
      highestKey: () => read(table => table.highestKey()),
    }
  }

  hasIndex(table: string, index: string): boolean {
    return this.schema.tables[table]?.indexes?.[index] !== undefined
  }

  /** Answers how to stop listening. */
  on<Name extends keyof DatabaseEvents>(event: Name, listener: DatabaseEvents[Name]): () => void {
    this.listeners[event].add(listener)
    return () => this.listeners[event].delete(listener)
  }

  private connection(): Promise<Connection> {
    return this.opened ?? Promise.reject(new DatabaseClosedError(this.name))
  }

  private async connect(): Promise<Connection> {
    await this.disconnectInTurn.settled()
    try {
      const database = await openDB(this.name, toEngineVersion(this.schema.version), {
        upgrade: (opened, oldVersion, _newVersion, transaction) =>
          applySchema(this.schema, opened, oldVersion, transaction),
        blocking: (_current, wanted) =>
          this.closeUnasked('another version of the application needs it', wanted === null),
        terminated: () => this.closeUnasked('the connection was lost'),
      })
      const connection = new Connection(unwrap(database), this.schema)
      // A connection that is left open keeps the browser from deleting the database.
      await this.changeLog.start(connection).catch((error: unknown) => {
        connection.close()
        throw error
      })
      return connection
    } catch (cause) {
      if (isOutdated(cause) && !this.wasClosed) this.raise('newer')
      throw new Error(`Database ${this.name} could not be opened`, { cause })
    }
  }

  private async disconnect(opened: Promise<Connection>): Promise<void> {
    const connection = await opened.catch(() => null)
    await this.changeLog.stop().catch((error: unknown) => {
      console.warn(`Database ${this.name} could not say that it closes`, error)
    })
    connection?.close()
  }

  private closeUnasked(reason: string, isBeingDeleted = false): void {
    void this.close()
    this.raise('close', reason, isBeingDeleted)
  }

  private raise<Name extends keyof DatabaseEvents>(event: Name, ...values: Parameters<DatabaseEvents[Name]>): void {
    for (const listener of [...this.listeners[event]]) {
      try {
        ;(listener as (...values: unknown[]) => void)(...values)
      } catch (error) {
        console.error(`A listener to "${event}" of database ${this.name} failed`, error)
      }
    }
  }
}
