import { ChangeType } from '@/shared/records'
import type { OutgoingChange } from '../changeSets/changes'
import { differingFields, isNews, isSealed, openRecords } from './recordFields'
import type { SyncableService, SyncedRecord } from './SyncableService'

/** What was done here to a record, in the clear. */
export interface Edit {
  type: ChangeType
  key: string
  /**
   * The changed fields of an update that other devices need. "encryptionKey" means that the record was encrypted or
   * decrypted.
   */
  fields: string[]
  /** The record before it; none for a new one. */
  base?: SyncedRecord
}

/**
 * Decrypts the changes of one table and compares them field by field, since an encrypted text also changes with the
 * markdown alone.
 */
export async function readEdits(service: SyncableService, vaultId: string, changes: OutgoingChange[]): Promise<Edit[]> {
  const known = changes.filter(({ type, oldObj }) => type !== ChangeType.CREATE && oldObj)
  const states = known.flatMap(({ key, oldObj, mods }) => [
    { ...oldObj, id: key },
    { ...oldObj, ...mods, id: key },
  ])
  const opened = await openRecords(service, vaultId, states)

  const edits = known.map(({ type, key, mods }, index): Edit => {
    const [before, after] = [states[2 * index]!, states[2 * index + 1]!]
    const [base, result] = [opened[2 * index]!, opened[2 * index + 1]!]
    const [wasSealed, isSealedNow] = [isSealed(service, before), isSealed(service, after)]
    const touched = Object.keys(mods ?? {})
    const fields = wasSealed || isSealedNow ? differingFields(base, result) : touched
    const isEdited = touched.includes('encryptedData') && touched.includes('updatedAt')
    // An edit that was undone may have been sent in between, so it is sent all the same.
    if (isEdited && wasSealed) fields.push('encryptedData')
    if (wasSealed !== isSealedNow) fields.push('encryptionKey')
    return { type, key, base, fields: fields.filter(field => isNews(service, field)) }
  })
  const editsByChange = new Map(known.map((change, index) => [change, edits[index]]))
  return changes.map(change => editsByChange.get(change) ?? { type: change.type, key: change.key, fields: [] })
}
