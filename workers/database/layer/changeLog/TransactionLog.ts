import { wrap } from 'idb'
import { ChangeType, type ChangeRecord, type ChangeSource } from '@/shared/records'
import { changesOfRow, LARGEST_ROW, type Fields, type Modification, type NewChange } from './recordedChanges'

/** Notes the changes of one transaction in the change log, in the same transaction. */
export class TransactionLog {
  /** In the order of their revisions. */
  readonly changes: ChangeRecord[] = []
  /** No queue: only a row that stands for many changes waits for it, and whatever comes during that. */
  private lastEntry: Promise<unknown> = Promise.resolve()
  private rowsOfMany = 0

  constructor(
    private readonly store: IDBObjectStore,
    private readonly source: ChangeSource,
  ) {}

  /** The revision of the last change noted, 0 before the first. */
  get lastRevision(): number {
    return this.changes.at(-1)?.rev ?? 0
  }

  /** Notes a change while its write is on the way, and strikes it out again when the write is refused. */
  async during<Result>(write: Promise<Result>, record: () => Promise<number>): Promise<Result> {
    const recorded = record()
    try {
      return await write
    } catch (error) {
      const rev = await recorded
      this.changes.splice(
        this.changes.findIndex(change => change.rev === rev),
        1,
      )
      await wrap(this.store.delete(rev))
      throw error
    } finally {
      await recorded
    }
  }

  async recordCreated(table: string, rows: Fields[]): Promise<number> {
    const { source } = this
    const keyPath = this.store.transaction.objectStore(table).keyPath as string
    for (let start = 0; start < rows.length; start += LARGEST_ROW) {
      const created = rows.slice(start, start + LARGEST_ROW)
      const keys = created.map(row => row[keyPath] as string)
      await this.add({ source, table, type: ChangeType.CREATE, keys }, created)
    }
    return this.lastRevision
  }

  recordUpdated(table: string, key: string, oldObj: Fields, modification: Modification): Promise<number> {
    return this.add({ source: this.source, table, type: ChangeType.UPDATE, key, oldObj, ...modification })
  }

  recordDeleted(table: string, key: string, oldObj: Fields): Promise<number> {
    return this.add({ source: this.source, table, type: ChangeType.DELETE, key, oldObj })
  }

  /**
   * Adds a row to the log. The browser numbers rows in the order of the requests, so single changes need not wait for
   * each other. A row that stands for many changes needs as many numbers, and has to know the one before it.
   */
  private add(change: NewChange, created: Fields[] = []): Promise<number> {
    const count = change.type === ChangeType.CREATE ? change.keys.length : 1
    const isFree = count === 1 && this.rowsOfMany === 0
    const entry = isFree ? this.note(change, created) : this.noteInTurn(change, created, count)
    this.lastEntry = entry.catch(() => {})
    return entry
  }

  private async noteInTurn(change: NewChange, created: Fields[], count: number): Promise<number> {
    this.rowsOfMany++
    try {
      await this.lastEntry
      const row = count === 1 ? change : { ...change, rev: (await this.highestRevision()) + count }
      return await this.note(row, created)
    } finally {
      this.rowsOfMany--
    }
  }

  private async note(change: NewChange, created: Fields[]): Promise<number> {
    const rev = (await wrap(this.store.add(change))) as number
    const changes = changesOfRow({ ...change, rev }, 0)
    created.forEach((record, index) => (changes[index]!.obj = { ...record }))
    for (const recorded of changes) this.changes.push(recorded)
    return rev
  }

  private async highestRevision(): Promise<number> {
    if (this.lastRevision > 0) return this.lastRevision
    const last = await wrap(this.store).openKeyCursor(null, 'prev')
    return last ? (last.key as number) : 0
  }
}
