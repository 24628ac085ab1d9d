import type { ChangeRecord, ChangeSource } from '@/shared/records'
import { Heads } from './Heads'
import { CHANGES, headsOf, isObserved, type DatabaseSchema } from './schema'
import { ReadableTable, WritableTable, type TableReader } from './Table'
import { TransactionLog } from './changeLog/TransactionLog'

export interface WriteOptions {
  /** Who writes; it is recorded with every change. A nested transaction has the tag of the one it runs in. */
  source?: ChangeSource
  /** The transaction to run in. It must cover the tables. */
  parent?: WriteTransaction
}

export class ReadTransaction {
  constructor(private readonly transaction: IDBTransaction) {}

  table<Row = object>(name: string): TableReader<Row> {
    return new ReadableTable<Row>(this.transaction.objectStore(name))
  }
}

/**
 * Passed on to everything that writes in it. The work in a transaction may only wait for requests to the transaction
 * itself. If it waits for anything else, such as a worker's answer, the browser commits what was written so far and
 * ends it.
 */
export class WriteTransaction {
  readonly source: ChangeSource
  readonly parent: WriteTransaction | null
  private readonly log: TransactionLog | null

  constructor(
    private readonly transaction: IDBTransaction,
    private readonly schema: DatabaseSchema,
    { source = null, parent }: WriteOptions = {},
  ) {
    this.parent = parent ?? null
    this.source = parent ? parent.source : source
    this.log = parent ? parent.log : this.createLog()
  }

  /** The revision of the last change written, 0 before the first. */
  get lastRevision(): number {
    return this.log?.lastRevision ?? 0
  }

  /** What was written so far, in the order of the revisions. */
  get changes(): readonly ChangeRecord[] {
    return this.log?.changes ?? []
  }

  covers(tables: readonly string[]): boolean {
    return tables.every(table => this.transaction.objectStoreNames.contains(table))
  }

  table<Row extends object = object>(name: string): WritableTable<Row> {
    const headOf = this.schema.tables[name]?.headOf
    const heads = headOf ? new Heads(this.transaction.objectStore(headsOf(name)), headOf) : null
    return new WritableTable<Row>(this.transaction.objectStore(name), isObserved(name) ? this.log : null, heads)
  }

  /** Runs in this transaction; when it fails, all of this transaction is undone. */
  nested<Result>(work: (transaction: WriteTransaction) => Promise<Result>): Promise<Result> {
    return work(new WriteTransaction(this.transaction, this.schema, { parent: this })).catch((error: unknown) => {
      this.abort()
      throw error
    })
  }

  abort(): void {
    abortTransaction(this.transaction)
  }

  private createLog(): TransactionLog | null {
    return this.covers([CHANGES]) ? new TransactionLog(this.transaction.objectStore(CHANGES), this.source) : null
  }
}

export function abortTransaction(transaction: IDBTransaction): void {
  try {
    transaction.abort()
  } catch {
    // A failed request has ended it already.
  }
}
