import { shallowRef, triggerRef, type ShallowRef } from 'vue'
import type { RecordTable } from './RecordTable'

/** The ids of a table's records by a key that each record has, such as its folder or its day. */
export class RecordIndex<Row extends { id: string }, Key> {
  private readonly groups = new Map<Key, ShallowRef<Set<string>>>()

  constructor(
    private readonly table: RecordTable<Row>,
    private readonly keysOf: (row: Row) => readonly Key[],
  ) {
    table.listen({ update: (previous, next) => this.update(previous, next), clear: () => this.clear() })
  }

  ids(key: Key): ReadonlySet<string> {
    return this.group(key).value
  }

  rows(key: Key): Row[] {
    return [...this.ids(key)].map(id => this.table.get(id)).filter(row => row !== null)
  }

  first(key: Key): Row | null {
    for (const id of this.ids(key)) return this.table.get(id)
    return null
  }

  private update(previous: Row | undefined, next: Row | undefined): void {
    const before = previous ? this.keysOf(previous) : []
    const after = next ? this.keysOf(next) : []
    for (const key of before) if (!after.includes(key)) this.change(key, ids => ids.delete(previous!.id))
    for (const key of after) if (!before.includes(key)) this.change(key, ids => ids.add(next!.id))
  }

  private clear(): void {
    for (const group of this.groups.values()) {
      if (group.value.size > 0) group.value = new Set()
    }
  }

  private change(key: Key, apply: (ids: Set<string>) => void): void {
    const group = this.group(key)
    apply(group.value)
    triggerRef(group)
  }

  /** Made when it is first asked for, so that the asker hears of the first record that joins it. */
  private group(key: Key): ShallowRef<Set<string>> {
    let group = this.groups.get(key)
    if (!group) {
      group = shallowRef(new Set<string>())
      this.groups.set(key, group)
    }
    return group
  }
}
