import type { ChangeRecord, ChangeSource } from '@/shared/records'
import type { TableReader, TableWriter } from './Table'

export interface WriteOptions {
  /** Who writes. Recorded with every change; a nested transaction has the tag of the one it runs in. */
  source?: ChangeSource
  /** The transaction to run in; it must cover the tables. */
  parent?: WriteTransaction
}

export interface ReadTransaction {
  table<Row>(name: string): TableReader<Row>
}

export interface WriteTransaction {
  readonly source: ChangeSource
  readonly parent: WriteTransaction | null
  /** The revision of the last change written so far, 0 before the first. */
  readonly lastRevision: number
  table<Row>(name: string): TableWriter<Row>
}

export interface DatabaseEvents {
  /** Committed changes in the order of their revisions, 1000 at most; `partial` when more may follow. */
  changes: (changes: ChangeRecord[], partial: boolean) => void
  close: (reason?: string) => void
}

/** One named database. Waits inside a transaction's work may only be for the transaction itself. */
export declare class Database {
  readonly name: string
  readonly isOpen: boolean
  open(): Promise<void>
  close(): void
  table<Row>(name: string): TableReader<Row>
  read<Result>(tables: string[], work: (transaction: ReadTransaction) => Promise<Result>): Promise<Result>
  /** Commits when the work resolves, undoes everything when it rejects. */
  write<Result>(
    tables: string[],
    options: WriteOptions,
    work: (transaction: WriteTransaction) => Promise<Result>,
  ): Promise<Result>
  /** Answers how to stop listening. */
  on<Name extends keyof DatabaseEvents>(event: Name, listener: DatabaseEvents[Name]): () => void
}
