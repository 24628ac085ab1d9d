import type { WriteTransaction } from '../../layer/Transaction'
import type { BaseIndexedDB, Fields } from '../BaseIndexedDB'
import { OWED_WRITES, oweFileWrite, readOwedWrites } from '../files/owedWrites'
import { saveSource, type SaveSettings } from '../settings'
import { sealedTextOf, type Draft, type StoredFields } from './Draft'

/**
 * Lays the fields of each draft, in their stored form, over what is stored now. Answers the drafts that were refused:
 * another record has their path, or someone else changed their sealed fields since they were read.
 */
export async function commitDrafts<Row extends { id: string }>(
  repository: BaseIndexedDB<Row>,
  vaultId: string,
  drafts: Draft[],
  rows: StoredFields[],
  settings: SaveSettings,
): Promise<Draft[]> {
  const { tableName, clientId } = repository
  const showsInFile = ({ given }: Draft) => repository.shouldUpdateOnDevice(given as unknown as Fields<Row>)
  const owing = repository.shouldWrite(vaultId, settings) ? drafts.filter(showsInFile) : []
  const tables = [tableName, ...repository.followingTables, ...(owing.length > 0 ? [OWED_WRITES] : [])]
  const source = saveSource(settings, clientId)

  const refused = await repository.database(vaultId).write(tables, { source }, async transaction => {
    const [current, owed] = await Promise.all([
      readAgain(transaction, tableName, drafts),
      readOwedWrites(
        transaction,
        repository,
        vaultId,
        owing.map(({ id }) => id),
      ),
    ])
    const isOutdated = ({ id, read }: Draft) => sealedTextOf(current.get(id)) !== sealedTextOf(read)
    // The sealed fields are one text: one that was written since would be lost under ours.
    const outdated = new Set(drafts.filter(draft => current.has(draft.id) && isOutdated(draft)).map(({ id }) => id))

    const merged = drafts.flatMap(({ id, read }, index) => {
      if (outdated.has(id)) return []
      const [before, row] = [current.get(id) ?? read, rows[index]!]
      // What is sealed from now on must not stay beside its seal.
      const kept = before && row.encryptedData ? repository.encryption.clearEncryptedProperties(before) : before
      return { ...kept, ...row, ...stamp(current.has(id), settings) }
    })
    // The requests go out together: each wait would cost a way to the engine and back. A write owed for a record that
    // is refused does no harm.
    const owe = ({ id, onDisk }: Draft) =>
      oweFileWrite(
        transaction,
        repository,
        vaultId,
        id,
        onDisk === undefined ? (current.get(id) ?? null) : onDisk,
        owed.get(id),
      )
    const table = transaction.table<StoredFields>(tableName)
    const [notStored] = await Promise.all([
      drafts.some(({ isUnchecked }) => isUnchecked) ? table.addMany(merged) : table.putMany(merged, current),
      ...owing.map(owe),
    ])
    const refusedIds = new Set([...outdated, ...notStored.map(({ id }) => id)])
    for (const record of merged) {
      const before = current.get(record.id)
      if (before && !refusedIds.has(record.id))
        await repository.followSave(transaction, before as never, record as never)
    }
    return refusedIds
  })
  const toWrite = owing.filter(({ id }) => !refused.has(id))
  if (toWrite.length > 0) {
    repository.startFileWrites(
      vaultId,
      toWrite.map(({ id }) => id),
    )
  }
  return drafts.filter(({ id }) => refused.has(id))
}

async function readAgain(
  transaction: WriteTransaction,
  tableName: string,
  drafts: Draft[],
): Promise<Map<string, StoredFields>> {
  const known = drafts.filter(({ read }) => read !== null).map(({ id }) => id)
  const rows = await transaction.table<StoredFields>(tableName).getMany(known)
  return new Map(rows.flatMap(row => (row ? [[row.id, row]] : [])))
}

function stamp(isStored: boolean, { updatedAt }: SaveSettings): Partial<StoredFields> {
  if (!isStored || !updatedAt) return {}
  return { updatedAt: updatedAt === true ? new Date().toISOString() : updatedAt }
}
