import { OWED_WRITES, owedWriteId, type OwedWrite } from '../base/files/owedWrites'
import type { Database } from '../layer/Database'
import type { WriteTransaction } from '../layer/Transaction'

const LINKS = 'links'

/** Notes that a page has got another path, and that files which link to it may still name its former one. */
export interface OwedLinks extends OwedWrite {
  formerPath: string
}

/** Only for moves by this application. Another program that moves files has to see to the links in them itself. */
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

/** Pages that have moved again in the meantime stay noted. */
export function clearOwedLinks(database: Database, done: readonly OwedLinks[]): Promise<void> {
  return database.write([OWED_WRITES], {}, async transaction => {
    const table = transaction.table<OwedLinks>(OWED_WRITES)
    const clear = async ({ id, stamp }: OwedLinks) => {
      if ((await table.get(id))?.stamp === stamp) await table.delete(id)
    }
    await Promise.all(done.map(clear))
  })
}
