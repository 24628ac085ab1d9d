import type { ChangeRecord } from '@/shared/records'
import type { FieldEncryption } from '../sealing/FieldEncryption'
import type { CommonFields } from './Fields'

type Change = ChangeRecord<CommonFields>
type Part = 'mods' | 'obj' | 'oldObj'
const parts: Part[] = ['mods', 'obj', 'oldObj']

type Keyed = Partial<CommonFields> | null | undefined

/** The changes as the cloud gets them: whatever belongs to a record with a key is sealed. */
export async function sealChanges<Row>(
  encryption: FieldEncryption,
  vaultId: string,
  changes: ChangeRecord<Row>[],
): Promise<ChangeRecord<Row>[]> {
  if (!(await encryption.shouldEncrypt(vaultId))) return changes
  return replaceParts(
    changes,
    (change, part) => (part === 'mods' ? firstKey(change.mods, change.obj) : firstKey(change[part])),
    records => encryption.encryptContentBulk(vaultId, records),
    sealed => sealed,
  )
}

/** The changes with their records opened. */
export async function openChanges<Row>(
  encryption: FieldEncryption,
  vaultId: string,
  changes: ChangeRecord<Row>[],
): Promise<ChangeRecord<Row>[]> {
  if (!(await encryption.shouldEncrypt(vaultId))) return changes
  return replaceParts(
    changes,
    (change, part) => {
      if (!change[part]?.encryptedData) return null
      return part === 'mods' ? firstKey(change.mods, change.oldObj, change.obj) : firstKey(change[part])
    },
    records => encryption.decryptData(vaultId, records),
    ({ encryptedData: _sealed, ...opened }) => ({ ...opened, encrypted: true }),
  )
}

function firstKey(...records: Keyed[]): string | null {
  return records.find(record => record?.encryptionKey)?.encryptionKey ?? null
}

/** Takes the parts that have a key out of the changes, has them converted a kind at a time, and puts them back. */
async function replaceParts<Row>(
  changes: ChangeRecord<Row>[],
  keyOf: (change: Change, part: Part) => string | null,
  convert: (records: CommonFields[]) => Promise<CommonFields[]>,
  finish: (record: CommonFields) => object,
): Promise<ChangeRecord<Row>[]> {
  const result = changes.map(change => ({ ...change })) as Change[]
  await Promise.all(
    parts.map(async part => {
      const found = result.filter(change => change[part] && keyOf(change, part))
      const records = found.map(change => ({ ...change[part], encryptionKey: keyOf(change, part) }) as CommonFields)
      const converted = records.length > 0 ? await convert(records) : []
      found.forEach((change, index) => {
        const record = converted[index]
        if (record) Object.assign(change, { [part]: finish({ ...change[part], ...record }) })
      })
    }),
  )
  return result as ChangeRecord<Row>[]
}
