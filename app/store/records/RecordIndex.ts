import { shallowRef, triggerRef, type ShallowRef } from 'vue'
import type { RecordTable } from './RecordTable'

interface Group {
  ids: Set<string>
  change: ShallowRef<undefined>
}

const NO_KEYS: readonly never[] = []

/**
 * Finds the records of a table by a key that they have, such as all pages of a folder or all tasks of a day. Whoever
 * reads a group is drawn again when a record joins it, leaves it or changes, and not for changes elsewhere in the
 * table.
 */
export class RecordIndex<Row extends { id: string }, Key> {
  private readonly groups = new Map<Key, Group>()
  private readonly anyChange = shallowRef<undefined>()

  constructor(
    private readonly table: RecordTable<Row>,
    private readonly keysOf: (row: Row) => readonly Key[],
    /**
     * Readers are not told of a change for which this answers true. Example: the sidebar lists titles, and need not be
     * drawn for each letter that is typed in a page.
     */
    private readonly looksTheSame: (previous: Row, next: Row) => boolean = () => false,
  ) {
    table.listen({ update: (previous, next) => this.update(previous, next), clear: () => this.clear() })
  }

  ids(key: Key): ReadonlySet<string> {
    const { ids, change } = this.group(key)
    void change.value
    return ids
  }

  rows(key: Key): Row[] {
    return this.table.read(this.ids(key))
  }

  /** The records of all keys that the test accepts. */
  rowsWhere(accepts: (key: Key) => boolean): Row[] {
    void this.anyChange.value
    const found = new Set<string>()
    for (const [key, { ids }] of this.groups) if (ids.size > 0 && accepts(key)) for (const id of ids) found.add(id)
    return this.table.read(found)
  }

  first(key: Key): Row | null {
    return this.rows(key)[0] ?? null
  }

  private update(previous: Row | undefined, next: Row | undefined): void {
    const before = previous ? this.keysOf(previous) : NO_KEYS
    const after = next ? this.keysOf(next) : NO_KEYS
    if (before.length + after.length > 0) this.move(previous, next, before, after)
  }

  private move(previous: Row | undefined, next: Row | undefined, before: readonly Key[], after: readonly Key[]): void {
    const id = (next ?? previous)!.id
    for (const key of before) if (!after.includes(key)) this.change(key, ids => ids.delete(id))
    const isUnseen = previous && next && this.looksTheSame(previous, next)
    for (const key of after) if (!isUnseen || !before.includes(key)) this.change(key, ids => ids.add(id))
  }

  private clear(): void {
    for (const [key, { ids }] of this.groups) if (ids.size > 0) this.change(key, () => ids.clear())
  }

  private change(key: Key, apply: (ids: Set<string>) => void): void {
    const group = this.group(key)
    apply(group.ids)
    triggerRef(group.change)
    triggerRef(this.anyChange)
  }

  /** An empty group is made as well, so that whoever reads it is told when its first record comes. */
  private group(key: Key): Group {
    let group = this.groups.get(key)
    if (!group) {
      group = { ids: new Set(), change: shallowRef() }
      this.groups.set(key, group)
    }
    return group
  }
}
