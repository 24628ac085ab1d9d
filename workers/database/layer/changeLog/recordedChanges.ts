import { isEqual } from 'lodash-es'
import { ChangeType, type ChangeRecord, type ChangeSource } from '@/shared/records'

export type Fields = Record<string, unknown>

export interface Modification {
  /** The new values; null for a field that is gone. */
  mods: Fields
  removed?: string[]
}

/**
 * A row of the change log. Copies of records would make every save slower, so the log has as few as possible. New
 * records are noted by their keys alone, many in one row. An updated record is noted as it was before, with the fields
 * that changed.
 */
export type LoggedChange = { rev: number; source: ChangeSource; table: string } & (
  | {
      type: typeof ChangeType.CREATE
      /** In the order of their revisions; the last has that of the row. */
      keys: string[]
    }
  | ({ type: typeof ChangeType.UPDATE; key: string; oldObj: Fields } & Modification)
  | { type: typeof ChangeType.DELETE; key: string; oldObj: Fields }
)

export type NewChange = LoggedChange extends infer Change
  ? Change extends LoggedChange
    ? Omit<Change, 'rev'>
    : never
  : never

/** New records in one row of the log. */
export const LARGEST_ROW = 1000

/** What an update really changes; null when that is nothing. */
export function modificationBetween(stored: Fields, next: Fields): Modification | null {
  const mods: Fields = {}
  for (const [field, value] of Object.entries(next)) {
    if (value !== undefined && !isEqual(value, stored[field])) mods[field] = value
  }
  const removed = Object.keys(stored).filter(field => stored[field] !== undefined && next[field] === undefined)
  for (const field of removed) mods[field] = null

  if (Object.keys(mods).length === 0) return null
  return removed.length > 0 ? { mods, removed } : { mods }
}

function firstRevision(row: LoggedChange): number {
  return row.type === ChangeType.CREATE ? row.rev - row.keys.length + 1 : row.rev
}

/** The changes of a row with a revision above `after`. Those of new records still lack the record. */
export function changesOfRow(row: LoggedChange, after: number): ChangeRecord[] {
  const { rev, source, table } = row
  if (row.type === ChangeType.CREATE) {
    const first = firstRevision(row)
    return row.keys
      .map((key, index) => ({ rev: first + index, source, table, key, type: row.type, obj: null }))
      .filter(change => change.rev > after)
  }
  const { key, oldObj } = row
  if (row.type === ChangeType.DELETE) return [{ rev, source, table, key, type: row.type, obj: null, oldObj }]
  return [{ rev, source, table, key, type: row.type, obj: modified(oldObj, row), mods: row.mods, oldObj }]
}

function modified(record: Fields, { mods, removed = [] }: Modification): Fields {
  const result = { ...record, ...mods }
  for (const field of removed) delete result[field]
  return result
}
