import { FOLDER_STATE } from '../databases/vaultSchema'
import type { Database } from '../layer/Database'

const KEY = 'joined'

/**
 * Whether records and files were matched once since the vault has this folder. Until then, a file without a record may
 * belong to a record without a file.
 */
export async function isJoined(database: Database): Promise<boolean> {
  return (await database.table(FOLDER_STATE).get(KEY)) !== null
}

export async function noteJoined(database: Database, isJoined: boolean): Promise<void> {
  await database.write([FOLDER_STATE], {}, async transaction => {
    const table = transaction.table<{ id: string }>(FOLDER_STATE)
    if (isJoined) await table.put({ id: KEY })
    else await table.delete(KEY)
  })
}
