import type { FolderEntry } from '@/shared/vaultFolder'
import { FOLDER_STATE } from '../databases/vaultSchema'
import type { Database } from '../layer/Database'

interface Row {
  id: typeof KEY
  changedAt: number
}

const KEY = 'comparison'

/**
 * Up to when all changes of the vault's files are known to be in the database, by the disk's own clock. A file that was
 * touched later is read at the next start whatever its time says: programs set that as they like, and so do we.
 */
export async function readLastComparison(database: Database): Promise<number> {
  return (await database.table<Row>(FOLDER_STATE).get(KEY))?.changedAt ?? Infinity
}

/** After all of a listing has come in. */
export async function noteComparison(database: Database, entries: readonly FolderEntry[]): Promise<void> {
  const latest = entries.reduce((time, { changedAt = 0 }) => Math.max(time, changedAt), 0)
  const row: Row = { id: KEY, changedAt: Math.min(latest, Date.now()) }
  await database.write([FOLDER_STATE], {}, transaction => transaction.table<Row>(FOLDER_STATE).put(row))
}
