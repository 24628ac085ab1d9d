import type { FieldEncryption } from './FieldEncryption'

interface Sealed {
  id: string
  encryptionKey?: string | null
  encryptedData?: string | null
}

/**
 * The bytes of an image are encrypted into a text "key:data". The cloud stores that text alone, so the key has to be in
 * it.
 */
export function joinKeyAndData(encryption: FieldEncryption): FieldEncryption {
  return {
    ...encryption,
    encryptContent: async (vaultId, record, stored) => join(await encryption.encryptContent(vaultId, record, stored)),
    encryptContentBulk: async (vaultId, records) => (await encryption.encryptContentBulk(vaultId, records)).map(join),
    decryptData: (vaultId, records) => encryption.decryptData(vaultId, records.map(separate)),
  }
}

function join<Row extends Sealed>(record: Row): Row {
  const { encryptionKey, encryptedData } = record
  return encryptionKey && encryptedData ? { ...record, encryptedData: `${encryptionKey}:${encryptedData}` } : record
}

function separate<Row extends Sealed>(record: Row): Row {
  const separator = record.encryptedData?.indexOf(':') ?? -1
  if (!record.encryptedData || separator < 0) return record
  const encryptionKey = record.encryptedData.slice(0, separator)
  return { ...record, encryptionKey, encryptedData: record.encryptedData.slice(separator + 1) }
}
