import type { ChangeSource, SaveOptions } from '@/shared/records'
import type { BaseIndexedDB } from '../BaseIndexedDB'
import { OWED_WRITES, oweFileWrite, readOwedWrites } from '../files/owedWrites'
import type { StoredFields } from './Draft'

/** Deletes what is stored under the ids; with `writeToDevice` their files go too. */
export async function deleteRecords<Row extends { id: string }>(
  repository: BaseIndexedDB<Row>,
  vaultId: string,
  ids: string[],
  options: SaveOptions,
  source: ChangeSource,
): Promise<void> {
  const { tableName } = repository
  const removesFiles = repository.shouldWrite(vaultId, options)
  const tables = removesFiles ? [tableName, OWED_WRITES] : [tableName]

  const deleted = await repository.inTurn(vaultId, ids, () =>
    repository.database(vaultId).write(tables, { source }, async transaction => {
      const owed = await readOwedWrites(transaction, repository, vaultId, removesFiles ? ids : [])
      const rows = await transaction.table<StoredFields>(tableName).deleteMany(ids)
      if (removesFiles)
        for (const row of rows) await oweFileWrite(transaction, repository, vaultId, row.id, row, owed.get(row.id))
      return rows
    }),
  )
  if (removesFiles && deleted.length > 0) {
    repository.startFileWrites(
      vaultId,
      deleted.map(({ id }) => id),
    )
  }
}

/** Deletes every record that meets the condition. No file is touched. */
export async function deleteWhere<Row extends { id: string }>(
  repository: BaseIndexedDB<Row>,
  vaultId: string,
  condition: (record: object) => boolean,
  source: ChangeSource,
): Promise<void> {
  const { tableName } = repository
  await repository.database(vaultId).write([tableName], { source }, async transaction => {
    const table = transaction.table<StoredFields>(tableName)
    const matching = (await table.list()).filter(condition)
    await table.deleteMany(matching.map(({ id }) => id))
  })
}

/** Sets the fields in every record that has the given values, or in all. */
export async function modifyRecords<Row extends { id: string }>(
  repository: BaseIndexedDB<Row>,
  vaultId: string,
  changes: Partial<Row>,
  where: Partial<Row> | undefined,
  source: ChangeSource,
): Promise<void> {
  const { tableName } = repository
  const wanted = Object.entries(where ?? {})
  await repository.database(vaultId).write([tableName], { source }, async transaction => {
    const table = transaction.table<StoredFields>(tableName)
    const matching = (await table.list()).filter(record => wanted.every(([field, value]) => record[field] === value))
    await Promise.all(matching.map(record => table.put({ ...record, ...changes }, record)))
  })
}
