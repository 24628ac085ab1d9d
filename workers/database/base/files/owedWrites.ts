import type { SealedRecord } from '@/shared/bus/requests/encryption'
import type { ReadTransaction } from '../../layer/Transaction'
import { pathOf, type CommonFields } from '../Fields'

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
  /** The record as its file has it, in its stored form; null when there is no file yet. */
  onDisk: CommonFields | null
  /** Writes that had begun when the record changed again. After a crash one of them may have come through. */
  attempts?: Attempt[]
  /** The record as it was deleted, when its file had yet to become so. */
  deleted?: CommonFields | null
}

export interface Attempt {
  filepath: string
  /** Of the markdown. */
  textHash?: number
  /** In its place, of a record that is sealed. */
  sealed?: SealedRecord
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

/** Where the file lies, or may lie. */
export function placesOf({ onDisk, attempts = [] }: Pick<OwedWrite, 'onDisk' | 'attempts'>): string[] {
  const filepath = pathOf(onDisk)
  return [...(filepath ? [filepath] : []), ...attempts.map(attempt => attempt.filepath)]
}

/** A file that was read into another record is not to be taken from there. */
export function withoutPlaces(owed: OwedWrite, isTaken: (path: string) => boolean): OwedWrite {
  const attempts = owed.attempts?.filter(({ filepath }) => !isTaken(filepath))
  return { ...owed, onDisk: isTaken(pathOf(owed.onDisk) ?? '') ? null : owed.onDisk, ...(attempts && { attempts }) }
}

/** Files hold the markdown; the page's HTML is large and says the same. */
export function asOnDisk(record: (CommonFields & { content?: unknown }) | null): CommonFields | null {
  if (!record) return null
  const { content: _html, ...fields } = record
  return fields
}
