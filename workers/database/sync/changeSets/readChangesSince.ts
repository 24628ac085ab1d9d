import { ChangeType } from '@/shared/records'
import { changesOfRow, type LoggedChange } from '../../layer/changeLog/recordedChanges'
import { CHANGES } from '../../layer/schema'
import type { ReadTransaction } from '../../layer/Transaction'
import type { OutgoingChange } from './changes'
import { mergeChanges } from './mergeChanges'

/** Rows of the log read at a time: those of updates are large. */
const ROWS = 100

export interface LogSection {
  after: number
  /** Of different records. */
  limit?: number
  tables: readonly string[]
}

export interface MergedChanges {
  /** By `recordKey`, in the order of each record's first change. Creations lack their record. */
  changes: Map<string, OutgoingChange>
  lastRevision: number
}

export function recordKey({ table, key }: { table: string; key: string }): string {
  return `${table}:${key}`
}

/**
 * Reads a part of the log and joins all changes of one record into one, also with those that are in `changes` already.
 */
export async function readChangesSince(
  transaction: ReadTransaction,
  { after, limit = Infinity, tables }: LogSection,
  changes = new Map<string, OutgoingChange>(),
): Promise<MergedChanges> {
  const log = transaction.table<LoggedChange>(CHANGES)
  let lastRevision = after
  for (;;) {
    const rows = await log.list({ after: lastRevision, limit: ROWS })
    for (const { rev = 0, ...change } of rows.flatMap(row => changesOfRow(row, after))) {
      if (changes.size >= limit) return { changes, lastRevision }
      lastRevision = rev
      if (!tables.includes(change.table)) continue
      const key = recordKey(change)
      // Changes that came from the cloud are not sent back to it. A record that it has restored is no longer deleted,
      // or what is written in it from then on would be taken for a part of the deletion.
      if (typeof change.source !== 'number') changes.set(key, mergeChanges(changes.get(key), change))
      else if (change.type === ChangeType.CREATE) changes.delete(key)
    }
    if (rows.length < ROWS) return { changes, lastRevision }
  }
}
