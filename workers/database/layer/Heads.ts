const READ_AT_ONCE = 200

/** What is kept of the rows of a table to list them at once. It changes with them, in the same transaction. */
export class Heads {
  constructor(
    private readonly store: IDBObjectStore,
    private readonly headOf: (row: object) => object | null,
  ) {}

  /** Of a row that was stored. */
  keep(row: object, key: IDBValidKey): void {
    const head = this.headOf(row)
    if (head) this.store.put(head)
    else this.store.delete(key)
  }

  forget(key: IDBValidKey): void {
    this.store.delete(key)
  }

  /** With those of all rows that are there, in the transaction that makes the table. */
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
