import { bodyOf, idsOf } from '../../base/Fields'
import { readMerged } from '../protocol/cloudStates'
import type { SyncableService } from '../services/SyncableService'
import type { Pull } from './Arrival'
import type { OpenedRow } from './decryptIncomingData'

/**
 * Rows from a device that had not heard of it can lie in a folder that was merged into another one here. They lie in that
 * one now: otherwise they would move to the top of the vault.
 */
export async function followMergedFolders<Row extends OpenedRow | null>(
  { database }: Pull,
  { parentField }: SyncableService,
  rows: Row[],
): Promise<Row[]> {
  if (!parentField) return rows
  const parentOf = (row: Row) => (row ? bodyOf(row.opened, parentField) : '')
  const mergedInto = await readMerged(
    database,
    'projects',
    rows.flatMap(row => parentOf(row) || []),
  )
  if (mergedInto.size === 0) return rows
  const present = new Set(idsOf(await database.table<{ id: string }>('projects').getExisting([...mergedInto.values()])))
  return rows.map(row => {
    const parentId = mergedInto.get(parentOf(row))
    if (!row || !parentId || !present.has(parentId)) return row
    return { ...row, opened: { ...row.opened, [parentField]: parentId }, movedBy: parentField }
  })
}
