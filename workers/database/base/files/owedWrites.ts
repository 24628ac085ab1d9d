import type { VaultPaths } from '../../databases/VaultPaths'
import type { ReadTransaction, WriteTransaction } from '../../layer/Transaction'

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
  /** Writes that had begun when the record changed again. After a crash one of them may have come through. */
  attempts?: Attempt[]
}

export interface Attempt {
  filepath: string
  /** Of the markdown. */
  textHash?: number
}

interface Writing {
  tableName: string
  currentWrite(vaultId: string, recordId: string): Attempt | undefined
  paths(vaultId: string): VaultPaths | null
}

export function owedWriteId(table: string, recordId: string): string {
  return `${table}/${recordId}`
}

/** Whether any record of a table has a file that is not yet as the record is. */
export async function owesWrites(transaction: ReadTransaction, table: string): Promise<boolean> {
  const start = owedWriteId(table, '')
  const [next] = await transaction.table<OwedWrite>(OWED_WRITES).list({ after: start, limit: 1 })
  return next?.table === table
}

/** With the write that the host is busy with: what changes now may find the file as it was before, or as it is then. */
export async function readOwedWrites(
  transaction: WriteTransaction,
  repository: Writing,
  vaultId: string,
  recordIds: readonly string[],
): Promise<Map<string, OwedWrite>> {
  const keys = recordIds.map(id => owedWriteId(repository.tableName, id))
  const owed = recordIds.length > 0 ? await transaction.table<OwedWrite>(OWED_WRITES).getMany(keys) : []
  return new Map(
    owed.flatMap(row => {
      if (!row) return []
      const attempt = repository.currentWrite(vaultId, row.recordId)
      return [[row.recordId, attempt ? { ...row, attempts: [...(row.attempts ?? []), attempt] } : row]]
    }),
  )
}

/** `stored` is the record before the change. Of several changes the file has seen none, so the first one counts. */
export async function oweFileWrite(
  transaction: WriteTransaction,
  repository: Writing,
  vaultId: string,
  recordId: string,
  stored: object | null,
  earlier: OwedWrite | undefined,
): Promise<void> {
  const { tableName: table } = repository
  const owed: OwedWrite = {
    id: owedWriteId(table, recordId),
    table,
    recordId,
    stamp: crypto.randomUUID(),
    onDisk: earlier ? earlier.onDisk : asOnDisk(stored),
  }
  if (earlier?.attempts) owed.attempts = earlier.attempts
  repository.paths(vaultId)?.hold(owed.id, placesOf(owed))
  await transaction.table<OwedWrite>(OWED_WRITES).put(owed)
}

/** Where the file lies, or may lie. */
export function placesOf({ onDisk, attempts = [] }: Pick<OwedWrite, 'onDisk' | 'attempts'>): string[] {
  const { filepath } = (onDisk ?? {}) as { filepath?: string | null }
  return [...(filepath ? [filepath] : []), ...attempts.map(attempt => attempt.filepath)]
}

/** Files hold the markdown; the page's HTML is large and says the same. */
export function asOnDisk(record: object | null): object | null {
  if (!record) return null
  const { content: _html, ...fields } = record as Record<string, unknown>
  return fields
}
