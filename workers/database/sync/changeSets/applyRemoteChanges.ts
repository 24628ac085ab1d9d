/*
 * Writes a batch of incoming changes to the observed tables in one transaction, together with what
 * the caller wants stored alongside. The log's highest revision is taken before the writes and the
 * last one after them, which tells whether the node may skip the entries that its own batch has
 * made.
 */
import { groupBy } from 'lodash-es'
import { ChangeType } from '@/shared/records'
import type { Fields } from '../../layer/changeLog/recordedChanges'
import type { SyncNode } from '../../layer/changeLog/SyncNode'
import type { Database } from '../../layer/Database'
import { UniqueValueTaken } from '../../layer/errors'
import { CHANGES } from '../../layer/schema'
import type { WriteTransaction } from '../../layer/Transaction'
import type { AlongWith, IncomingChange } from './changes'
import { withKeyPaths } from './keyPaths'
import { observedTables } from './readLocalChanges'

/** Writes the changes, all or none, under the node's tag. The caller stores the node. */
export async function applyRemoteChanges(
  database: Database,
  node: SyncNode,
  changes: IncomingChange[],
  alongWith?: AlongWith,
): Promise<void> {
  const observed = observedTables(database)
  const tables = [CHANGES, ...observed, ...(alongWith?.tables ?? [])]
  const { start, end } = await database.write(tables, { source: node.id }, async transaction => {
    const start = Number(await transaction.table(CHANGES).highestKey())
    await writeChanges(transaction, observed, changes)
    await alongWith?.write(transaction)
    return { start, end: transaction.lastRevision || start }
  })
  // A node that had read the whole log moves past its own writes: at 40, with entries 41 to 43
  // written, it goes to 43. One still at 38 stays there, or local changes 39 and 40 would never be
  // read.
  if (node.myRevision === start) node.myRevision = end
}

async function writeChanges(transaction: WriteTransaction, observed: string[], all: IncomingChange[]): Promise<void> {
  const types: unknown[] = Object.values(ChangeType)
  const unknown = all.find(({ table, type }) => !observed.includes(table) || !types.includes(type))
  // Checked for the whole batch before the first write.
  if (unknown) throw new Error(`A change of type ${unknown.type} in the table ${unknown.table} cannot be applied`)

  for (const [name, changes] of Object.entries(groupBy(all, 'table'))) {
    const table = transaction.table<Fields>(name)
    const ofType = (wanted: ChangeType) => changes.filter(({ type }) => type === wanted)

    // First, since another record may take over the file of a deleted one.
    await table.deleteMany(ofType(ChangeType.DELETE).map(({ key }) => key))
    const [refused] = await table.putMany(ofType(ChangeType.CREATE).map(({ obj }) => obj ?? {}))
    // Throwing inside the transaction is what undoes the deletions and the records already put.
    if (refused) throw new UniqueValueTaken(name, refused.id, undefined)
    for (const { key, mods } of ofType(ChangeType.UPDATE)) {
      const stored = await table.get(key)
      // An update of a record that is not stored is skipped, not turned into a creation.
      if (stored) await table.put(withKeyPaths(stored, mods ?? {}), stored)
    }
  }
}
