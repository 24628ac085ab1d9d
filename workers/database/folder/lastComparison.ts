import type { FolderEntry } from '@/shared/vaultFolder'
import { FOLDER_STATE } from '../databases/vaultSchema'
import type { Database } from '../layer/Database'
import type { WriteTransaction } from '../layer/Transaction'

interface Row {
  id: typeof KEY
  changedAt: number
  move?: FolderMove
}

/** The vault's folder went from one path to another. */
export interface FolderMove {
  from: string
  to: string
}

const KEY = 'comparison'

/**
 * The latest change of any file when the folder was last compared, by the disk's own clock. A file that has changed
 * since is read at the next start, even if its modification time is that of its page: other programs can set that time
 * as they like, for example when they put back an older version.
 */
export async function readLastComparison(database: Database): Promise<number> {
  return (await database.table<Row>(FOLDER_STATE).get(KEY))?.changedAt ?? Infinity
}

/** Whether the person wants all files to be read again, whatever their times say. See `resetDatabases`. */
export function isFirstComparison(lastComparison: number): boolean {
  return lastComparison < 0
}

/** To be called when everything in the listing has been imported. */
export async function noteComparison(database: Database, entries: readonly FolderEntry[]): Promise<void> {
  const latest = entries.reduce((time, { changedAt = 0 }) => Math.max(time, changedAt), 0)
  const row: Row = { id: KEY, changedAt: Math.min(latest, Date.now()) }
  await database.write([FOLDER_STATE], {}, transaction => transaction.table<Row>(FOLDER_STATE).put(row))
}

/** Until the folder is compared at its new place, what it lacks there does not count as deleted. */
export async function noteMove(transaction: WriteTransaction, move: FolderMove): Promise<void> {
  const table = transaction.table<Row>(FOLDER_STATE)
  await table.put({ changedAt: Infinity, ...(await table.get(KEY)), id: KEY, move })
}

export async function readMove(database: Database): Promise<FolderMove | undefined> {
  return (await database.table<Row>(FOLDER_STATE).get(KEY))?.move
}
