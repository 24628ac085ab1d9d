import { OWED_WRITES, owedWriteId, type OwedWrite } from '../base/files/owedWrites'
import type { Database } from '../layer/Database'

const ARCHIVING = 'archiving'

/** Notes that a folder is to be archived, which takes a while. If the application ends meanwhile, the next start goes on. */
export function oweArchiving(database: Database, folderId: string): Promise<void> {
  const id = owedWriteId(ARCHIVING, folderId)
  const owed = { id, table: ARCHIVING, recordId: folderId, stamp: crypto.randomUUID(), onDisk: null }
  return database.write([OWED_WRITES], {}, async transaction => {
    await transaction.table<OwedWrite>(OWED_WRITES).put(owed)
  })
}

export function clearOwedArchiving(database: Database, folderId: string): Promise<void> {
  return database.write([OWED_WRITES], {}, async transaction => {
    await transaction.table(OWED_WRITES).delete(owedWriteId(ARCHIVING, folderId))
  })
}

export async function listOwedArchiving(database: Database): Promise<string[]> {
  const owed = await database.table<OwedWrite>(OWED_WRITES).list()
  return owed.flatMap(({ table, recordId }) => (table === ARCHIVING ? recordId : []))
}
