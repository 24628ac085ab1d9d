import { wrap } from 'idb'
import { UniqueValueTaken } from './errors'
import type { Heads } from './Heads'
import { modificationBetween, type Fields } from './changeLog/recordedChanges'
import type { TransactionLog } from './changeLog/TransactionLog'

const MANY = 100

export interface Page {
  /** Only rows with a key above this one. */
  after?: IDBValidKey | null
  limit?: number
}

export interface IndexEntry {
  value: IDBValidKey
  /** Of the row that has the value. */
  key: IDBValidKey
}

/** Reads of one table, inside a transaction or each in one of its own. */
export interface TableReader<Row> {
  get(key: IDBValidKey): Promise<Row | null>
  /** One result a key, in the order given; null where nothing is stored. */
  getMany(keys: readonly IDBValidKey[]): Promise<(Row | null)[]>
  /** Only the rows that are there, in no order. Most of the keys may be new. */
  getExisting(keys: readonly string[]): Promise<Row[]>
  /** In key order. */
  list(page?: Page): Promise<Row[]>
  /** Like `list`, with one request for each row. For long rows this is several times as fast as one large answer. */
  listSingly(page: Page): Promise<Row[]>
  /** The rows whose indexed field has one of the values. */
  listByIndex(index: string, values: readonly IDBValidKey[]): Promise<Row[]>
  /** The rows whose indexed text begins like this. */
  listByPrefix(index: string, prefix: string): Promise<Row[]>
  /** The values of an index with the keys of their rows, without the rows. */
  listIndexed(index: string): Promise<IndexEntry[]>
  /** In their order. */
  listKeys(page?: Page): Promise<IDBValidKey[]>
  /** Of all rows, or of those that an index has. */
  count(index?: string): Promise<number>
  highestKey(): Promise<IDBValidKey | null>
}

export class ReadableTable<Row> implements TableReader<Row> {
  constructor(protected readonly store: IDBObjectStore) {}

  async get(key: IDBValidKey): Promise<Row | null> {
    return ((await wrap(this.store.get(key))) as Row | undefined) ?? null
  }

  getMany(keys: readonly IDBValidKey[]): Promise<(Row | null)[]> {
    return Promise.all(keys.map(key => this.get(key)))
  }

  async getExisting(keys: readonly string[]): Promise<Row[]> {
    const existing = keys.length < MANY ? keys : await this.withoutNew(keys)
    return (await this.getMany(existing)).filter(row => row !== null)
  }

  list({ after, limit }: Page = {}): Promise<Row[]> {
    return wrap(this.store.getAll(rangeAbove(after), limit)) as Promise<Row[]>
  }

  async listSingly(page: Page): Promise<Row[]> {
    const keys = await this.listKeys(page)
    const requests = keys.map(key => this.store.get(key) as IDBRequest<Row>)
    // Requests are served in their order, and one that fails takes those behind it along.
    if (requests.length > 0) await wrap(requests.at(-1)!)
    return requests.map(({ result }) => result)
  }

  async listByIndex(index: string, values: readonly IDBValidKey[]): Promise<Row[]> {
    const source = this.store.index(index)
    const rows = await Promise.all(values.map(value => wrap(source.getAll(value)) as Promise<Row[]>))
    return rows.flat()
  }

  listByPrefix(index: string, prefix: string): Promise<Row[]> {
    const range = IDBKeyRange.bound(prefix, prefix + '\uffff')
    return wrap(this.store.index(index).getAll(range)) as Promise<Row[]>
  }

  /** One listener for all steps: a promise for each of thousands takes longer than the steps. */
  listIndexed(index: string): Promise<IndexEntry[]> {
    return new Promise((resolve, reject) => {
      const entries: IndexEntry[] = []
      const request = this.store.index(index).openKeyCursor()
      request.onerror = () => reject(request.error ?? new Error('The request failed'))
      request.onsuccess = () => {
        const cursor = request.result
        if (!cursor) return resolve(entries)
        entries.push({ value: cursor.key, key: cursor.primaryKey })
        cursor.continue()
      }
    })
  }

  listKeys({ after, limit }: Page = {}): Promise<IDBValidKey[]> {
    return wrap(this.store.getAllKeys(rangeAbove(after), limit))
  }

  count(index?: string): Promise<number> {
    return wrap((index ? this.store.index(index) : this.store).count())
  }

  async highestKey(): Promise<IDBValidKey | null> {
    return (await wrap(this.store).openKeyCursor(null, 'prev'))?.key ?? null
  }

  /**
   * One request for all keys is faster than one for each that is not stored. The browser looks at each row between the
   * first and the last of them, so where there are very many it stops, and all keys stay.
   */
  private async withoutNew(keys: readonly string[]): Promise<readonly string[]> {
    const [first, ...others] = keys.toSorted()
    const most = keys.length * 10
    const stored = await wrap(this.store.getAllKeys(IDBKeyRange.bound(first, others.at(-1)), most))
    if (stored.length === most) return keys
    const present = new Set(stored)
    return keys.filter(key => present.has(key))
  }
}

/**
 * Writes of one table inside a write transaction; those of an observed table are recorded with it. A write that is
 * refused because another row holds a unique value rejects with `UniqueValueTaken` and leaves the transaction alive.
 */
export class WritableTable<Row extends object> extends ReadableTable<Row> {
  constructor(
    store: IDBObjectStore,
    /** Null for tables that are not observed. */
    private readonly log: TransactionLog | null,
    /** Null for tables without any. */
    private readonly heads: Heads | null = null,
  ) {
    super(store)
  }

  /**
   * Stores the whole row, in place of one with the same key. Answers the key. `current` spares a second look at a row
   * that was read in this transaction.
   */
  async put(row: Row, current?: Row | null): Promise<IDBValidKey> {
    const { log } = this
    if (!log) return this.settle(this.store.put(row), row)

    const stored = current === undefined ? await this.get(this.keyOf(row)) : current
    if (stored) return this.replace(stored, row)
    return log.during(this.settle(this.store.add(row), row), () => log.recordCreated(this.store.name, [row as Fields]))
  }

  /**
   * Stores many whole rows and answers those that were refused. `current` spares a second look at rows that were read
   * in this transaction.
   */
  async putMany(rows: readonly Row[], current: ReadonlyMap<IDBValidKey, Row> = new Map()): Promise<Row[]> {
    const known = rows.filter(row => current.has(this.keyOf(row)))
    const notAdded = await this.addMany(known.length === 0 ? rows : rows.filter(row => !current.has(this.keyOf(row))))

    const refused: Row[] = []
    const replace = async (row: Row, stored: Row | null) => {
      try {
        if (stored) await this.replace(stored, row)
        else refused.push(row)
      } catch (error) {
        if (!(error instanceof UniqueValueTaken)) throw error
        refused.push(row)
      }
    }
    await Promise.all(known.map(row => replace(row, current.get(this.keyOf(row))!)))
    await Promise.all(notAdded.map(async row => replace(row, await this.get(this.keyOf(row)))))
    return refused
  }

  /**
   * Answers the rows that could not be added: their key is in use, or a unique value. Requests are served in their
   * order, so one listener on the last of them is enough.
   */
  async addMany(rows: readonly Row[]): Promise<Row[]> {
    if (rows.length === 0) return []
    const refused = new Set<Row>()
    await new Promise<void>((resolve, reject) => {
      let request: IDBRequest<IDBValidKey> | undefined
      for (const row of rows) {
        request = this.store.add(row)
        request.onerror = event => {
          if (!isRefusal(event)) reject((event.target as IDBRequest).error ?? new Error('The request failed'))
          refused.add(row)
          if (event.target === request) resolve()
        }
      }
      request!.onsuccess = () => resolve()
    })
    const added = refused.size === 0 ? rows : rows.filter(row => !refused.has(row))
    for (const row of this.heads ? added : []) this.heads?.keep(row, this.keyOf(row))
    await this.log?.recordCreated(this.store.name, added as Fields[])
    return [...refused]
  }

  /** Sets the given fields; undefined removes one. False when there is no such row. */
  async update(key: IDBValidKey, fields: Partial<Row>): Promise<boolean> {
    const stored = await this.get(key)
    if (!stored) return false
    await this.replace(stored, { ...stored, ...fields })
    return true
  }

  /** Answers what was stored. */
  async delete(key: IDBValidKey): Promise<Row | null> {
    const stored = await this.get(key)
    if (!stored) return null
    await wrap(this.store.delete(key))
    this.heads?.forget(key)
    await this.log?.recordDeleted(this.store.name, key as string, stored as Fields)
    return stored
  }

  async deleteMany(keys: readonly IDBValidKey[]): Promise<Row[]> {
    const deleted = await Promise.all(keys.map(key => this.delete(key)))
    return deleted.filter(row => row !== null)
  }

  /** Deletes all rows without recording it in the change log. For bookkeeping tables only. */
  async clear(): Promise<void> {
    await wrap(this.store.clear())
  }

  /** The first rows with a key below the given one, unseen and unrecorded: for bookkeeping only. Answers how many. */
  async deleteBelow(key: IDBValidKey, limit: number): Promise<number> {
    const keys = await wrap(this.store.getAllKeys(IDBKeyRange.upperBound(key, true), limit))
    if (keys.length > 0) await wrap(this.store.delete(IDBKeyRange.bound(keys[0], keys.at(-1))))
    return keys.length
  }

  private async replace(stored: Row, row: Row): Promise<IDBValidKey> {
    const { log } = this
    const key = this.keyOf(row)
    if (!log) return this.settle(this.store.put(row), row)

    const modification = modificationBetween(stored as Fields, row as Fields)
    if (!modification) return key
    return log.during(this.settle(this.store.put(row), row), () =>
      log.recordUpdated(this.store.name, key as string, stored as Fields, modification),
    )
  }

  private keyOf(row: Row): IDBValidKey {
    return (row as Fields)[this.store.keyPath as string] as IDBValidKey
  }

  private settle(request: IDBRequest<IDBValidKey>, row: Row): Promise<IDBValidKey> {
    return new Promise((resolve, reject) => {
      request.onsuccess = () => {
        this.heads?.keep(row, request.result)
        resolve(request.result)
      }
      request.onerror = event => {
        const refusal = isRefusal(event) && new UniqueValueTaken(this.store.name, this.keyOf(row), request.error)
        reject(refusal || (request.error ?? new Error('The request failed')))
      }
    })
  }
}

function rangeAbove(key: Page['after']): IDBKeyRange | null {
  return key === undefined || key === null ? null : IDBKeyRange.lowerBound(key, true)
}

/**
 * Whether a row was refused for a unique value. The caller handles that, so the browser must not undo the transaction.
 */
function isRefusal(event: Event): boolean {
  if ((event.target as IDBRequest).error?.name !== 'ConstraintError') return false
  event.preventDefault()
  event.stopPropagation()
  return true
}
