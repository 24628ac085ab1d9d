import type { ChangeRecord } from '@/shared/records'
import { CHANGES, headsOf, isObserved, type DatabaseSchema } from './schema'
import { abortTransaction, ReadTransaction, WriteTransaction, type WriteOptions } from './Transaction'

/** One open connection to a stored database. */
export class Connection {
  constructor(
    private readonly database: IDBDatabase,
    private readonly schema: DatabaseSchema,
  ) {}

  get tables(): string[] {
    return [...this.database.objectStoreNames]
  }

  async read<Result>(
    tables: readonly string[],
    work: (transaction: ReadTransaction) => Promise<Result>,
  ): Promise<Result> {
    const transaction = this.database.transaction([...tables], 'readonly')
    return work(new ReadTransaction(transaction))
  }

  /** Answers the work's result and the changes that were recorded. */
  async write<Result>(
    tables: readonly string[],
    options: WriteOptions,
    work: (transaction: WriteTransaction) => Promise<Result>,
  ): Promise<{ result: Result; changes: readonly ChangeRecord[] }> {
    const headed = tables.filter(table => this.schema.tables[table]?.headOf)
    const covered = new Set([...tables, ...headed.map(headsOf), ...(tables.some(isObserved) ? [CHANGES] : [])])
    const transaction = this.database.transaction([...covered], 'readwrite')
    const writes = new WriteTransaction(transaction, this.schema, options)
    const result = await this.run(transaction, () => work(writes))
    return { result, changes: writes.changes }
  }

  close(): void {
    this.database.close()
  }

  /** Commits when the work resolves, undoes everything when it rejects. */
  private async run<Result>(transaction: IDBTransaction, work: () => Promise<Result>): Promise<Result> {
    const ended = new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve()
      transaction.onabort = () => reject(this.abortError(transaction))
    })
    ended.catch(() => {})

    let result: Result
    try {
      result = await work()
      commit(transaction)
    } catch (error) {
      abortTransaction(transaction)
      await ended.catch(() => {})
      throw error
    }
    await ended
    return result
  }

  private abortError(transaction: IDBTransaction): Error {
    const tables = [...transaction.objectStoreNames].join(', ')
    return new Error(`Database ${this.database.name} undid a transaction on ${tables}`, { cause: transaction.error })
  }
}

/** Commits now. Otherwise the browser first waits whether another request follows. */
function commit(transaction: IDBTransaction): void {
  try {
    transaction.commit()
  } catch {
    // It has committed by itself already, as a transaction without requests does.
  }
}
