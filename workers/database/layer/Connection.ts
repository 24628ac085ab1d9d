import type { ChangeRecord } from '@/shared/records'
import { CHANGES, headsOf, isObserved, type DatabaseSchema } from './schema'
import { abortTransaction, ReadTransaction, WriteTransaction, type WriteOptions } from './Transaction'

/**
 * At the end of a page, Safari forgets a transaction that has yet to begin while another is being committed, and one that
 * was committed before it had begun. Their tables are then locked until Safari is quit. So there each transaction begins
 * when the one before is over, and commits by itself.
 */
const isSafari = /AppleWebKit(?!.*Chrom)/.test(navigator.userAgent)

/** One open connection to a stored database. */
export class Connection {
  /** Resolves when all transactions until now are over. Only kept in Safari. */
  private over: Promise<unknown> = Promise.resolve()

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
    const transaction = await this.begin(tables, 'readonly')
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
    const transaction = await this.begin(covered, 'readwrite')
    const writes = new WriteTransaction(transaction, this.schema, options)
    const result = await this.run(transaction, () => work(writes))
    return { result, changes: writes.changes }
  }

  close(): void {
    this.database.close()
  }

  private async begin(tables: Iterable<string>, mode: IDBTransactionMode): Promise<IDBTransaction> {
    const begin = () => this.database.transaction([...tables], mode)
    if (!isSafari) return begin()
    const beginning = this.over.then(begin)
    this.over = beginning.then(untilOver, () => {})
    return beginning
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
      if (!isSafari) commit(transaction)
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

function untilOver(transaction: IDBTransaction): Promise<unknown> {
  return new Promise(resolve => ['complete', 'abort'].forEach(end => transaction.addEventListener(end, resolve)))
}

/** Commits now. Otherwise the browser first waits whether another request follows. */
function commit(transaction: IDBTransaction): void {
  try {
    transaction.commit()
  } catch {
    // It has committed by itself already, as a transaction without requests does.
  }
}
