import { omit, pick } from 'lodash-es'
import type { SealedRecord } from '@/shared/bus/requests/encryption'
import { IntegrationType } from '@/shared/constants'
import { DatagramType, sealedFieldsOf } from '@/shared/encryption/DatagramType'
import { publicationOf } from '@/shared/publication'
import type { Document } from '@/shared/records'
import type { WorkerContext } from '../context'
import type { UnlockedKeys } from './UnlockedKeys'
import type { FieldEncryption } from './FieldEncryption'

type Publishable = Pick<Document, 'sharingUuid' | 'archived' | 'template'>
type Sealable = SealedRecord & Partial<Publishable> & { id: string }

/** What is published is not encrypted for as long as it is. */
const publishable: string[] = [DatagramType.DOCUMENT, DatagramType.FOLDER]

/** Encrypts one kind of records, in the cloud vaults of an account that has keys. */
export function createFieldEncryption(context: WorkerContext, type: DatagramType): FieldEncryption {
  const fields = sealedFieldsOf[type]
  const concerned = publishable.includes(type) ? [...fields, 'sharingUuid'] : fields
  const isShared = (record: Sealable) => publishable.includes(type) && publicationOf(record) !== null
  const clearEncryptedProperties = <Row extends object>(record: Row) => omit(record, fields) as Row

  /**
   * Null where nothing is encrypted. Throws while the keys are locked: the record would leave this device unencrypted.
   */
  function keysOf(vaultId: string): UnlockedKeys | null {
    const { keys, vaultDatabases } = context.$deviceService
    const vault = type === DatagramType.NONE ? null : vaultDatabases.getVaultDatabase(vaultId)?.vault
    if (vault && keys.locks(vault)) throw new Error(`Vault ${vaultId} is locked`)
    return vault?.type === 'remote' ? keys.unlocked : null
  }

  function keyFor(keys: UnlockedKeys, { encryptionKey }: Sealable): string {
    return encryptionKey && !keys.isFormer(encryptionKey) ? encryptionKey : keys.createEncryptionKey()
  }

  /**
   * Encrypts `changes`, the fields that are being stored. The encrypted text holds all fields of a record, so it is
   * made from `wholes`, the same records as they are after the change.
   */
  async function seal<Row extends Sealable>(vaultId: string, changes: Row[], wholes: Row[]): Promise<Row[]> {
    const keys = keysOf(vaultId)
    if (!keys) return changes
    const values = wholes.flatMap(record =>
      isShared(record) ? [] : { ...pick(record, fields), encryptionKey: keyFor(keys, record) },
    )
    const texts = await keys.seal(type, values)
    let next = 0
    return wholes.map((record, index) => {
      if (isShared(record)) return { ...record, encryptedData: '' }
      const { encryptionKey } = values[next]!
      return { ...clearEncryptedProperties(changes[index]!), encryptionKey, encryptedData: texts[next++] }
    })
  }

  /**
   * Works also in a vault that has just left the cloud. Fields that are stored open beside an encrypted text are
   * ignored.
   */
  async function decryptData<Row extends Sealable>(_vaultId: string, records: Row[]): Promise<Row[]> {
    const { unlocked } = context.$deviceService.keys
    const sealed = fields.length > 0 ? records.filter(record => record.encryptedData) : []
    if (!unlocked || sealed.length === 0) return records
    const values = (await unlocked.open(type, sealed)).values()
    return records.map(record => {
      const value = record.encryptedData && values.next().value
      return value ? ({ ...omit(record, [...fields, 'encryptedData']), ...pick(value, fields) } as Row) : record
    })
  }

  return {
    shouldEncrypt: vaultId => keysOf(vaultId) !== null,
    encryptContent: async (vaultId, record, stored) => (await seal(vaultId, [record], [{ ...stored, ...record }]))[0]!,
    encryptContentBulk: (vaultId, records) => seal(vaultId, records, records),
    decryptData,
    createEncryptionKey: () => Promise.resolve(context.$deviceService.keys.unlocked?.createEncryptionKey() ?? null),
    hasEncryptableProperties: record => concerned.some(field => field in record),
    clearEncryptedProperties,
    // The system's own calendar has no credentials, and never leaves the device.
    isIntegrationEncryptable: integrationType => integrationType !== IntegrationType.APPLE_CALENDAR,
  }
}
