import { FOLDER_STATE } from '../databases/vaultSchema'
import type { Database } from '../layer/Database'

interface Row {
  id: typeof KEY
  /** Older versions noted nothing else. */
  isJoined?: boolean
}

const KEY = 'joined'

/**
 * Whether records and files were matched, and all files written, since the vault has this folder. Until then, a file without
 * a record may belong to a record without a file, and another may lack what its page says. Undefined where that never began.
 */
export async function isJoined(database: Database): Promise<boolean | undefined> {
  const row = await database.table<Row>(FOLDER_STATE).get(KEY)
  return row ? (row.isJoined ?? true) : undefined
}

export async function noteJoined(database: Database, isJoined: boolean): Promise<void> {
  await database.write([FOLDER_STATE], {}, transaction =>
    transaction.table<Row>(FOLDER_STATE).put({ id: KEY, isJoined }),
  )
}
