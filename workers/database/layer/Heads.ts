const READ_AT_ONCE = 200

/**
 * Keeps the heads of a table's rows, such as pages without their texts, from which a large vault is listed at once. A
 * head is written in the same transaction as its row.
 */
export class Heads {
  constructor(
    private readonly store: IDBObjectStore,
    private readonly headOf: (row: object) => object | null,
  ) {}

  /** Stores the head of a row. */
  keep(row: object, key: IDBValidKey): void {
    const head = this.headOf(row)
    if (head) this.store.put(head)
    else this.store.delete(key)
  }

  forget(key: IDBValidKey): void {
    this.store.delete(key)
  }

  /** Makes the heads of all rows, in the transaction that adds the table to an older database. */
  fillFrom(rows: IDBObjectStore, after?: IDBValidKey): void {
    const range = after === undefined ? null : IDBKeyRange.lowerBound(after, true)
    const request = rows.getAll(range, READ_AT_ONCE) as IDBRequest<Record<string, IDBValidKey>[]>
    request.onsuccess = () => {
      const keyOf = (row: Record<string, IDBValidKey>) => row[rows.keyPath as string]!
      for (const row of request.result) this.keep(row, keyOf(row))
      const last = request.result.at(-1)
      if (last) this.fillFrom(rows, keyOf(last))
    }
  }
}
