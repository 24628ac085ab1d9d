import type { ChangeRecord } from '@/shared/records'
import { modificationBetween } from '../layer/changeLog/recordedChanges'
import type { FieldEncryption } from '../sealing/FieldEncryption'
import { sealedTextOf } from './records/Draft'

/**
 * The changes as they would be in the clear. One sealed text stands for many fields, so what has really changed is found
 * anew; a change of nothing but the seal is left out.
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
