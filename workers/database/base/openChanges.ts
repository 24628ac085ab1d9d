import type { ChangeRecord } from '@/shared/records'
import { modificationBetween } from '../layer/changeLog/recordedChanges'
import type { FieldEncryption } from '../sealing/FieldEncryption'
import { sealedTextOf } from './records/Draft'

/**
 * Decrypts changes. An encrypted record keeps many fields in one sealed text, so a change of the title looks like a
 * change of everything: here the records are compared again in the clear. Changes of the encryption alone are left out.
 */
export async function openChanges<Row extends { id: string }>(
  encryption: FieldEncryption,
  vaultId: string,
  changes: ChangeRecord<Row>[],
): Promise<ChangeRecord<Row>[]> {
  const sealed = changes.flatMap(({ obj, oldObj }) => [obj, oldObj]).filter(row => sealedTextOf(row)) as Row[]
  if (sealed.length === 0) return changes
  const opened = new Map((await encryption.decryptData(vaultId, sealed)).map((row, index) => [sealed[index], row]))

  return changes.flatMap(change => {
    const [obj, oldObj] = [change.obj, change.oldObj].map(row => row && (opened.get(row) ?? row))
    if (obj === change.obj && oldObj === change.oldObj) return change
    if (!obj || !oldObj) return { ...change, obj: obj ?? null, oldObj }
    const { encryptionKey: _key, encryptedData: _text, ...mods } = modificationBetween(oldObj, obj)?.mods ?? {}
    return Object.keys(mods).length > 0 ? { ...change, obj, oldObj, mods } : []
  })
}
