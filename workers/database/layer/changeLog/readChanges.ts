import { ChangeType, type ChangeRecord } from '@/shared/records'
import { CHANGES } from '../schema'
import type { ReadTransaction } from '../Transaction'
import { changesOfRow, type Fields, type LoggedChange } from './recordedChanges'

/** Rows read at a time: those of updates are large, and one row may stand for a thousand new records. */
const ROWS = 100

/**
 * Reads the changes after a revision, in their order and at most `limit`. The log does not hold new records, so these
 * are read from their tables, which the transaction must cover. A new record that was changed again later comes as it
 * was before that change, or as it is now if that change lies beyond `limit`.
 */
export async function readChanges(transaction: ReadTransaction, after: number, limit: number): Promise<ChangeRecord[]> {
  const changes: ChangeRecord[] = []
  for await (const row of rowsAfter(transaction, after)) {
    changes.push(...changesOfRow(row, after))
    if (changes.length >= limit) break
  }
  changes.length = Math.min(changes.length, limit)
  await fillInCreated(transaction, changes)
  return changes
}

async function* rowsAfter(transaction: ReadTransaction, after: number): AsyncGenerator<LoggedChange> {
  const log = transaction.table<LoggedChange>(CHANGES)
  for (let rows = await log.list({ after, limit: ROWS }); rows.length > 0;) {
    yield* rows
    rows = rows.length < ROWS ? [] : await log.list({ after: rows.at(-1)!.rev, limit: ROWS })
  }
}

async function fillInCreated(transaction: ReadTransaction, changes: ChangeRecord[]): Promise<void> {
  const changedLater = new Map<string, Fields | null>()
  const asStoredNow: ChangeRecord[] = []

  for (const change of changes.toReversed()) {
    const id = recordId(change)
    if (change.type === ChangeType.CREATE) {
      change.obj = changedLater.get(id) ?? null
      if (!change.obj) asStoredNow.push(change)
    }
    changedLater.set(id, change.oldObj ?? null)
  }

  await Promise.all(
    asStoredNow.map(async change => {
      change.obj = await transaction.table<Fields>(change.table).get(change.key)
    }),
  )
  const deletedLater = asStoredNow.filter(change => !change.obj)
  if (deletedLater.length > 0) await fillInDeleted(transaction, deletedLater, changes.at(-1)!.rev!)
}

async function fillInDeleted(transaction: ReadTransaction, changes: ChangeRecord[], after: number): Promise<void> {
  const missing = new Map(changes.map(change => [recordId(change), change]))
  for await (const row of rowsAfter(transaction, after)) {
    if (row.type === ChangeType.CREATE) continue
    const change = missing.get(recordId(row))
    if (!change) continue
    change.obj = row.oldObj
    missing.delete(recordId(row))
    if (missing.size === 0) return
  }
}

function recordId({ table, key }: { table: string; key: string }): string {
  return `${table}:${key}`
}
