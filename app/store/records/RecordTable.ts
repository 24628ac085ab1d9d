import { shallowReactive, shallowRef, triggerRef } from 'vue'

/** Told about every change of a table, so that an index never has to read the whole table. */
export interface TableListener<Row> {
  update(previous: Row | undefined, next: Row | undefined): void
  clear(): void
}

const BULK_PAUSE = 500

/**
 * The records of one kind, by id and in the order of their arrival. Records are frozen: a change replaces the
 * whole record, so they can be compared, cached and posted to a worker as they are.
 */
export class RecordTable<Row extends { id: string }> {
  /**
   * The same records without Vue's tracking. Changes read from here: an effect that changes a record would otherwise
   * depend on that record, and run again.
   */
  private readonly stored = new Map<string, Row>()
  private readonly rows = shallowReactive(this.stored)
  private readonly arrivals = new Map<string, number>()
  private arrived = 0
  private snapshot: readonly Row[] | null = null
  private readonly listChange = shallowRef()
  private isInBulk = false
  private announcedAt = 0
  private readonly listeners: TableListener<Row>[] = []

  listen(listener: TableListener<Row>): void {
    this.listeners.push(listener)
  }

  get(id: string): Row | null {
    return this.rows.get(id) ?? null
  }

  /** Not tracked by Vue. */
  get size(): number {
    return this.stored.size
  }

  /** The same array until something changes. */
  get list(): readonly Row[] {
    void this.listChange.value
    this.snapshot ??= Object.freeze([...this.stored.values()])
    return this.snapshot
  }

  /**
   * For `RecordIndex`, which tells its readers of changes itself: this does not track the records. They come in the
   * order of their arrival.
   */
  read(ids: Iterable<string>): Row[] {
    const rows: Row[] = []
    for (const id of ids) {
      const row = this.stored.get(id)
      if (row) rows.push(row)
    }
    return this.inOrderOfArrival(rows)
  }

  inOrderOfArrival(rows: Row[]): Row[] {
    return rows.sort((a, b) => this.arrivals.get(a.id)! - this.arrivals.get(b.id)!)
  }

  /** Stores the record in place of the one with its id. */
  set(row: Row): Row {
    const previous = this.stored.get(row.id)
    const next = Object.freeze(row)
    if (!previous) this.arrivals.set(row.id, ++this.arrived)
    this.rows.set(row.id, next)
    for (const listener of this.listeners) listener.update(previous, next)
    this.changeList()
    return next
  }

  /** Lays the given fields over the stored record; an unknown id makes a new one. */
  merge(fields: Partial<Row> & { id: string }): Row {
    const known = this.stored.get(fields.id)
    return this.set((known || !Object.isFrozen(fields) ? { ...known, ...fields } : fields) as Row)
  }

  /** Like `merge`, but an unknown id is ignored: a change such as a new path alone would not make a whole record. */
  mergeKnown(fields: Partial<Row> & { id: string }): void {
    if (this.stored.has(fields.id)) this.merge(fields)
  }

  delete(ids: Iterable<string>): void {
    for (const id of ids) {
      const previous = this.stored.get(id)
      if (!previous) continue
      this.rows.delete(id)
      this.arrivals.delete(id)
      for (const listener of this.listeners) listener.update(previous, undefined)
    }
    this.changeList()
  }

  clear(): void {
    this.rows.clear()
    this.arrivals.clear()
    for (const listener of this.listeners) listener.clear()
    this.changeList()
  }

  replaceAll(rows: Iterable<Row>): void {
    this.clear()
    for (const row of rows) this.set(row)
  }

  /**
   * While a large vault arrives in many small batches, whoever reads the whole `list` would be drawn again for each of
   * them. Changes that are made within `inBulk` are told at most twice a second. Call `announceList` after the last
   * one.
   */
  inBulk<Result>(change: () => Result): Result {
    this.isInBulk = true
    try {
      return change()
    } finally {
      this.isInBulk = false
      if (performance.now() - this.announcedAt > BULK_PAUSE) this.announceList()
    }
  }

  announceList(): void {
    this.announcedAt = performance.now()
    triggerRef(this.listChange)
  }

  private changeList(): void {
    this.snapshot = null
    if (!this.isInBulk) triggerRef(this.listChange)
  }
}
