import { shallowReactive, shallowRef } from 'vue'

/** Told about every change of a table, so that an index never has to read the whole table. */
export interface TableListener<Row> {
  update(previous: Row | undefined, next: Row | undefined): void
  clear(): void
}

/**
 * The records of one kind, by id and in the order of their arrival. Records are frozen: a change replaces the
 * whole record, so they can be compared, cached and posted to a worker as they are.
 */
export class RecordTable<Row extends { id: string }> {
  private readonly rows = shallowReactive(new Map<string, Row>())
  private readonly positions = new Map<string, number>()
  private readonly order: Row[] = []
  private readonly orderVersion = shallowRef(0)
  private snapshot: readonly Row[] | null = null
  private readonly listeners: TableListener<Row>[] = []

  listen(listener: TableListener<Row>): void {
    this.listeners.push(listener)
  }

  get(id: string): Row | null {
    return this.rows.get(id) ?? null
  }

  /** The same array until something changes. */
  get list(): readonly Row[] {
    void this.orderVersion.value
    this.snapshot ??= Object.freeze([...this.order])
    return this.snapshot
  }

  get size(): number {
    void this.orderVersion.value
    return this.order.length
  }

  /** Stores the record in place of the one with its id. */
  set(row: Row): Row {
    const previous = this.rows.get(row.id)
    const next = Object.freeze(row)
    const position = this.positions.get(row.id)
    if (position === undefined) {
      this.positions.set(row.id, this.order.length)
      this.order.push(next)
    } else {
      this.order[position] = next
    }
    this.rows.set(row.id, next)
    for (const listener of this.listeners) listener.update(previous, next)
    this.orderChanged()
    return next
  }

  /** Lays the given fields over the stored record; an unknown id makes a new one. */
  merge(fields: Partial<Row> & { id: string }): Row {
    return this.set({ ...this.rows.get(fields.id), ...fields } as Row)
  }

  delete(ids: Iterable<string>): void {
    const removed = new Set<string>()
    for (const id of ids) {
      const previous = this.rows.get(id)
      if (!previous) continue
      removed.add(id)
      this.rows.delete(id)
      for (const listener of this.listeners) listener.update(previous, undefined)
    }
    if (removed.size === 0) return

    const kept = this.order.filter(row => !removed.has(row.id))
    this.order.length = 0
    this.order.push(...kept)
    this.positions.clear()
    kept.forEach((row, position) => this.positions.set(row.id, position))
    this.orderChanged()
  }

  clear(): void {
    this.rows.clear()
    this.positions.clear()
    this.order.length = 0
    for (const listener of this.listeners) listener.clear()
    this.orderChanged()
  }

  replaceAll(rows: Iterable<Row>): void {
    this.clear()
    for (const row of rows) this.set(row)
  }

  private orderChanged(): void {
    this.snapshot = null
    this.orderVersion.value++
  }
}
