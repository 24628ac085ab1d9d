import { OWED_WRITES, owedWriteId, type OwedWrite } from '../base/files/owedWrites'
import type { Database } from '../layer/Database'
import type { WriteTransaction } from '../layer/Transaction'

const LINKS = 'links'

/** A page has got another path, and files that link to it may still show the one it had. */
export interface OwedLinks extends OwedWrite {
  formerPath: string
}

/** Whoever moves files in the folder has the links in them in hand too, so only our own moves count. */
export async function oweLinks(transaction: WriteTransaction, pageId: string, formerPath: string): Promise<void> {
  if (transaction.source === 'device' || !transaction.covers([OWED_WRITES])) return
  const table = transaction.table<OwedLinks>(OWED_WRITES)
  const id = owedWriteId(LINKS, pageId)
  const earlier = await table.get(id)
  const owed = { id, table: LINKS, recordId: pageId, stamp: crypto.randomUUID(), onDisk: null }
  await table.put({ ...owed, formerPath: earlier?.formerPath ?? formerPath })
}

export async function listOwedLinks(database: Database): Promise<OwedLinks[]> {
  const owed = await database.table<OwedWrite>(OWED_WRITES).list()
  return owed.filter((row): row is OwedLinks => row.table === LINKS)
}

/** Pages that have moved again meanwhile stay. */
export function clearOwedLinks(database: Database, done: readonly OwedLinks[]): Promise<void> {
  return database.write([OWED_WRITES], {}, async transaction => {
    const table = transaction.table<OwedLinks>(OWED_WRITES)
    for (const { id, stamp } of done) if ((await table.get(id))?.stamp === stamp) await table.delete(id)
  })
}
