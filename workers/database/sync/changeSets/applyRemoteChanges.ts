import { groupBy } from 'lodash-es'
import { ChangeType } from '@/shared/records'
import type { Fields } from '../../layer/changeLog/recordedChanges'
import type { SyncNode } from '../../layer/changeLog/SyncNode'
import type { Database } from '../../layer/Database'
import { UniqueValueTaken } from '../../layer/errors'
import { CHANGES, UNCOMMITTED_CHANGES } from '../../layer/schema'
import type { WriteTransaction } from '../../layer/Transaction'
import type { AlongWith, IncomingChange } from './changes'
import { withKeyPaths } from './keyPaths'
import { observedTables } from './readLocalChanges'

export interface StagedChange extends IncomingChange {
  id: number
  node: number
}

/** Keeps a part of a batch until its last part has come. The caller stores the node. */
export async function stageChanges(
  database: Database,
  node: SyncNode,
  changes: IncomingChange[],
  remoteRevision: unknown,
): Promise<void> {
  await database.write([UNCOMMITTED_CHANGES], {}, async transaction => {
    const staged = transaction.table(UNCOMMITTED_CHANGES)
    for (const { type, table, key, obj, mods } of changes)
      await staged.put({ node: node.id, type, table, key, obj, mods })
  })
  node.appliedRemoteRevision = remoteRevision
}

/** Writes the staged changes and these, all or none, under the node's tag. The caller stores the node. */
export async function commitChanges(
  database: Database,
  node: SyncNode,
  changes: IncomingChange[],
  remoteRevision: unknown,
  alongWith?: AlongWith,
): Promise<void> {
  const observed = observedTables(database)
  const tables = [CHANGES, UNCOMMITTED_CHANGES, ...observed, ...(alongWith?.tables ?? [])]
  const { start, end } = await database.write(tables, { source: node.id }, async transaction => {
    const start = Number(await transaction.table(CHANGES).highestKey())
    const uncommitted = transaction.table<StagedChange>(UNCOMMITTED_CHANGES)
    const staged = await uncommitted.listByIndex('node', [node.id])
    await writeChanges(transaction, observed, staged)
    await uncommitted.deleteMany(staged.map(({ id }) => id))
    await writeChanges(transaction, observed, changes)
    await alongWith?.write(transaction)
    return { start, end: transaction.lastRevision || start }
  })

  node.appliedRemoteRevision = remoteRevision
  if (node.myRevision === start) node.myRevision = end
  const pairs = [...(node.remoteBaseRevisions ?? []), { remote: remoteRevision, local: end }]
  const oldestNeeded = pairs.findLastIndex(({ local }) => local <= node.myRevision)
  node.remoteBaseRevisions = pairs.slice(Math.max(oldestNeeded, 0))
}

async function writeChanges(transaction: WriteTransaction, observed: string[], all: IncomingChange[]): Promise<void> {
  const types: unknown[] = Object.values(ChangeType)
  const unknown = all.find(({ table, type }) => !observed.includes(table) || !types.includes(type))
  if (unknown) throw new Error(`A change of type ${unknown.type} in the table ${unknown.table} cannot be applied`)

  for (const [name, changes] of Object.entries(groupBy(all, 'table'))) {
    const table = transaction.table<Fields>(name)
    const ofType = (wanted: ChangeType) => changes.filter(({ type }) => type === wanted)

    const [refused] = await table.putMany(ofType(ChangeType.CREATE).map(({ obj }) => obj ?? {}))
    if (refused) throw new UniqueValueTaken(name, refused.id, undefined)
    for (const { key, mods } of ofType(ChangeType.UPDATE)) {
      const stored = await table.get(key)
      if (stored) await table.put(withKeyPaths(stored, mods ?? {}), stored)
    }
    await table.deleteMany(ofType(ChangeType.DELETE).map(({ key }) => key))
  }
}
