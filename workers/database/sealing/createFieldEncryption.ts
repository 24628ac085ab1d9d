import type { WorkerContext } from '../context'
import type { DatagramType, FieldEncryption } from './FieldEncryption'

/** Seals the given fields of one kind of records. Vaults are not encrypted yet, so everything passes as it is. */
export function createFieldEncryption(
  _context: WorkerContext,
  _type: DatagramType,
  _fields: readonly string[],
): FieldEncryption {
  return passThrough
}

const passThrough: FieldEncryption = {
  sealedFields: [],
  shouldEncrypt: () => false,
  encryptContent: (_vaultId, record) => Promise.resolve(record),
  encryptContentBulk: (_vaultId, records) => Promise.resolve(records),
  decryptData: (_vaultId, records) => Promise.resolve(records),
  createEncryptionKey: () => Promise.resolve(null),
  hasEncryptableProperties: () => false,
  clearEncryptedProperties: record => record,
  isIntegrationEncryptable: () => false,
}
