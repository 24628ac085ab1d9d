/** Reads of one table, inside a transaction or each in one of its own. */
export interface TableReader<Row> {
  get(key: IDBValidKey): Promise<Row | null>
  /** One result a key, in the order given; null where nothing is stored. */
  getMany(keys: readonly IDBValidKey[]): Promise<(Row | null)[]>
  /** In key order, from the first key or from the one above `after`. */
  list(page?: { after?: IDBValidKey | null; limit?: number }): Promise<Row[]>
  /** The rows whose indexed field has one of the values. */
  listByIndex(index: string, values: readonly IDBValidKey[]): Promise<Row[]>
  count(): Promise<number>
  hasIndex(index: string): boolean
}

/**
 * Writes of one table inside a write transaction. Each write of an observed table also writes its change record.
 * A refused write (another row holds a unique value) rejects with `UniqueValueTaken` and leaves the transaction alive.
 */
export interface TableWriter<Row> extends TableReader<Row> {
  /** Stores the whole row, in place of one with the same key. */
  put(row: Row): Promise<void>
  /** Answers the rows that were refused because another row holds one of their unique values. */
  putMany(rows: readonly Row[]): Promise<Row[]>
  /** Sets the given fields by their paths; undefined removes a field. False when there is no such row. */
  update(key: IDBValidKey, fields: object): Promise<boolean>
  delete(key: IDBValidKey): Promise<void>
  deleteMany(keys: readonly IDBValidKey[]): Promise<void>
  clear(): Promise<void>
}
