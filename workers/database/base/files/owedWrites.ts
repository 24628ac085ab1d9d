import type { SealedRecord } from '@/shared/bus/requests/encryption'
import type { ReadTransaction } from '../../layer/Transaction'
import { pathOf, type CommonFields } from '../Fields'

export const OWED_WRITES = '_owedWrites'

/**
 * Says that the file of a record is not up to date. It is stored in the same transaction as the record and deleted when
 * the host has written the file. If the application is killed in between, the next start finds it and writes the file.
 */
export interface OwedWrite {
  /** Table and record. */
  id: string
  table: string
  recordId: string
  /** New with every change of the record: by it one sees whether the record changed while its file was written. */
  stamp: string
  /** The record as its file still has it, with the path at which that file lies. Null when there is no file yet. */
  onDisk: CommonFields | null
  /**
   * Writes that were under way when the record changed again, or when the application ended. One may have succeeded.
   */
  attempts?: Attempt[]
  /** Of a deleted record: its last state, where that had not been written to the file. */
  deleted?: CommonFields | null
}

export interface Attempt {
  filepath: string
  /** Of the markdown. */
  textHash?: number
  /** Of a file without one: the time that it was to get. */
  updatedAt?: string
  /** Instead of the hash, where the record is encrypted. */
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

/** The paths that lead elsewhere, or nowhere, until the write is done: old and new ones. None of what stays in its place. */
export function unsettledPaths(owed: Pick<OwedWrite, 'onDisk' | 'attempts'>, record: CommonFields | null): string[] {
  const paths = [pathOf(owed.onDisk), pathOf(record), ...placesOf(owed)]
  return paths.every(path => path === paths[0]) ? [] : paths.filter(path => path !== null)
}

/** Those of all records of a table. */
export async function listUnsettled(transaction: ReadTransaction, table: string): Promise<string[]> {
  const rows = await transaction.table<OwedWrite>(OWED_WRITES).list({ after: owedWriteId(table, '') })
  const owed = rows.filter(row => row.table === table)
  const records = await transaction.table<CommonFields>(table).getMany(owed.map(({ recordId }) => recordId))
  return owed.flatMap((row, index) => unsettledPaths(row, records[index] ?? null))
}

/** Where the file lies, or may lie. */
export function placesOf({ onDisk, attempts = [] }: Pick<OwedWrite, 'onDisk' | 'attempts'>): string[] {
  const filepath = pathOf(onDisk)
  return [...(filepath ? [filepath] : []), ...attempts.map(attempt => attempt.filepath)]
}

/** Forgets paths at which another record's file lies by now. */
export function withoutPlaces(owed: OwedWrite, isTaken: (path: string) => boolean): OwedWrite {
  const attempts = owed.attempts?.filter(({ filepath }) => !isTaken(filepath))
  return { ...owed, onDisk: isTaken(pathOf(owed.onDisk) ?? '') ? null : owed.onDisk, ...(attempts && { attempts }) }
}

/** Without the page's HTML, which is large and says the same as the markdown. */
export function asOnDisk(record: (CommonFields & { content?: unknown }) | null): CommonFields | null {
  if (!record) return null
  const { content: _html, ...fields } = record
  return fields
}
