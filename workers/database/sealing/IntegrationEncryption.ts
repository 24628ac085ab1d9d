import type { FieldEncryption } from './FieldEncryption'

interface Sealed {
  id: string
  type?: string
  data?: Record<string, unknown> | null
  encryptionKey?: string | null
  encryptedData?: string | null
}

/**
 * What is encrypted of an integration is its `data`. The key and the encrypted text are kept inside `data`, while other
 * records have them beside their fields.
 */
export function keepSealInData(encryption: FieldEncryption): FieldEncryption {
  const seal = async (vaultId: string, record: Sealed, stored: Sealed | null) => {
    const type = record.type ?? stored?.type
    if (!type || !encryption.isIntegrationEncryptable(type)) return record
    const [lifted, before] = [liftSeal(record), stored && liftSeal(stored)]
    const encryptionKey = before?.encryptionKey ?? lifted.encryptionKey ?? (await encryption.createEncryptionKey())
    return lowerSeal(await encryption.encryptContent(vaultId, { ...lifted, encryptionKey }, before))
  }
  return {
    ...encryption,
    encryptContent: (vaultId, record, stored) => seal(vaultId, record, stored) as Promise<never>,
    encryptContentBulk: (vaultId, records) =>
      Promise.all(records.map(record => seal(vaultId, record, null))) as Promise<never>,
    decryptData: async (vaultId, records) =>
      (await encryption.decryptData(vaultId, records.map(liftSeal))).map(lowerSeal),
  }
}

/**
 * Moves the key and the encrypted text to where other records have them. Some changes name the text
 * "data.encryptedData".
 */
function liftSeal<Row extends object>(record: Row): Row {
  const { data, 'data.encryptedData': textByPath, ...fields } = record as Sealed & Record<string, unknown>
  const { encryptionKey, encryptedData = textByPath, ...open } = data ?? {}
  return (encryptionKey || encryptedData ? { ...fields, data: open, encryptionKey, encryptedData } : record) as Row
}

/** Moves them back into `data`. A record that was decrypted keeps its key. */
function lowerSeal<Row extends object>(record: Row): Row {
  const { encryptionKey, encryptedData, data, ...fields } = record as Sealed
  if (encryptedData) return { ...fields, data: { encryptionKey, encryptedData } } as Row
  return encryptionKey ? ({ ...fields, data: { ...data, encryptionKey } } as Row) : record
}
