import { isStorageFull } from '../../layer/errors'
import type { WriteTransaction } from '../../layer/Transaction'
import { idsOf, type CommonFields } from '../Fields'
import { OWED_WRITES } from '../files/owedWrites'
import { saveSource, type SaveSettings } from '../settings'
import { sealedTextOf, wholeRecord, type Draft } from './Draft'
import type { WrittenTable } from './WrittenTable'

/**
 * Stores drafts in one transaction, each over the record as it is by now. Answers the drafts that were refused: another
 * record has taken their path, or the id of a new one, or their encrypted fields have changed since they were read.
 */
export async function commitDrafts<Row extends { id: string }>(
  repository: WrittenTable<Row>,
  vaultId: string,
  drafts: Draft<Row>[],
  rows: Draft<Row>['fields'][],
  settings: SaveSettings,
): Promise<Draft<Row>[]> {
  const { tableName, clientId, files } = repository
  const showsInFile = ({ given }: Draft<Row>) => repository.shouldUpdateOnDevice(given)
  const owing = repository.shouldWrite(vaultId, settings) ? drafts.filter(showsInFile) : []
  const tables = [tableName, ...repository.followingTables, ...(owing.length > 0 ? [OWED_WRITES] : [])]
  const source = saveSource(settings, clientId)
  let merged: Row[] = []

  const work = async (transaction: WriteTransaction) => {
    const [current, owed] = await Promise.all([
      readAgain(transaction, tableName, drafts),
      files.readOwed(transaction, idsOf(owing)),
    ])
    const isOutdated = ({ id, read }: Draft<Row>) => sealedTextOf(current.get(id)) !== sealedTextOf(read)
    // All encrypted fields are one text. Ours would undo what another save has changed in it.
    const outdated = new Set(drafts.filter(draft => current.has(draft.id) && isOutdated(draft)).map(({ id }) => id))

    merged = drafts.flatMap(({ id, read }, index) => {
      if (outdated.has(id)) return []
      const [before, row] = [current.get(id) ?? read, rows[index]!]
      // A field that is encrypted now must not stay in the clear beside that.
      const kept = before && row.encryptedData ? repository.encryption.clearEncryptedProperties(before) : before
      return wholeRecord<Row>({ stored: kept, fields: { ...row, ...stamp(current.has(id), settings) } })
    })
    // All requests are sent at once, which is faster than waiting for each. An owed write of a refused record does no
    // harm.
    const owe = ({ id, onDisk }: Draft<Row>) =>
      onDisk
        ? files.owe(transaction, vaultId, id, onDisk, undefined)
        : files.owe(transaction, vaultId, id, current.get(id) ?? null, owed.get(id))
    const table = transaction.table<Row>(tableName)
    const [notStored] = await Promise.all([
      settings.areNew ? table.addMany(merged) : table.putMany(merged, current),
      ...owing.map(owe),
    ])
    const refusedIds = new Set([...outdated, ...notStored.map(({ id }) => id)])
    const stored = merged.filter(({ id }) => current.has(id) && !refusedIds.has(id))
    await followSaves(
      repository,
      transaction,
      stored.map(record => [current.get(record.id)!, record]),
    )
    return refusedIds
  }
  const refused = await repository
    .database(vaultId)
    .write(tables, { source }, work)
    .catch((error: unknown) => {
      // An import reads its files again, and may then give their pages other ids.
      const isFromHere = source === clientId
      if (isFromHere && isStorageFull(error))
        repository.context.$deviceService.storage.sendUnstored(vaultId, tableName, merged)
      throw error
    })
  const toWrite = owing.filter(({ id }) => !refused.has(id))
  files.start(vaultId, idsOf(toWrite))
  return drafts.filter(({ id }) => refused.has(id))
}

/** Pages and images side by side, since there can be thousands. Folders can lie in each other. */
export async function followSaves<Row extends { id: string }>(
  repository: Pick<WrittenTable<Row>, 'followSave' | 'placing'>,
  transaction: WriteTransaction,
  saves: [before: Row | null, after: Row][],
): Promise<void> {
  const follow = ([before, after]: (typeof saves)[number]) => repository.followSave(transaction, before, after)
  if (repository.placing === 'alone') for (const save of saves) await follow(save)
  else await Promise.all(saves.map(follow))
}

async function readAgain<Row extends { id: string }>(
  transaction: WriteTransaction,
  tableName: string,
  drafts: Draft<Row>[],
): Promise<Map<string, Row>> {
  const known = drafts.filter(({ read }) => read !== null).map(({ id }) => id)
  const rows = await transaction.table<Row>(tableName).getMany(known)
  return new Map(rows.flatMap(row => (row ? [[row.id, row]] : [])))
}

function stamp(isStored: boolean, { updatedAt }: SaveSettings): Pick<CommonFields, 'updatedAt'> {
  if (!isStored || !updatedAt) return {}
  return { updatedAt: updatedAt === true ? new Date().toISOString() : updatedAt }
}
