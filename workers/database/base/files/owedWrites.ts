import type { WriteTransaction } from '../../layer/Transaction'

export const OWED_WRITES = '_owedWrites'

/**
 * A record whose file is not yet as the record is. The row is written with the record, in one transaction, and goes
 * when the host has written the file: whatever dies in between, the write is made up for.
 */
export interface OwedWrite {
  /** Table and record. */
  id: string
  table: string
  recordId: string
  /** New with every change of the record. */
  stamp: string
  /** The record as its file has it; null when there is no file yet. */
  onDisk: object | null
}

export function owedWriteId(table: string, recordId: string): string {
  return `${table}/${recordId}`
}

export async function readOwedWrites(
  transaction: WriteTransaction,
  table: string,
  recordIds: readonly string[],
): Promise<Map<string, OwedWrite>> {
  const keys = recordIds.map(id => owedWriteId(table, id))
  const owed = recordIds.length > 0 ? await transaction.table<OwedWrite>(OWED_WRITES).getMany(keys) : []
  return new Map(owed.flatMap(row => (row ? [[row.recordId, row]] : [])))
}

/** `stored` is the record before the change. Of several changes the file has seen none, so the first one counts. */
export async function oweFileWrite(
  transaction: WriteTransaction,
  table: string,
  recordId: string,
  stored: object | null,
  earlier: OwedWrite | undefined,
): Promise<void> {
  const onDisk = earlier ? earlier.onDisk : asOnDisk(stored)
  const owed = { id: owedWriteId(table, recordId), table, recordId, stamp: crypto.randomUUID(), onDisk }
  await transaction.table<OwedWrite>(OWED_WRITES).put(owed)
}

/** Files hold the markdown; the page's HTML is large and says the same. */
export function asOnDisk(record: object | null): object | null {
  if (!record) return null
  const { content: _html, ...fields } = record as Record<string, unknown>
  return fields
}
