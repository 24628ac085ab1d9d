import type { WorkerContext } from '../context'
import type { FieldEncryption } from './FieldEncryption'

/** Stands where other records have a key of their own. The real key is in the system's key ring. */
const DEVICE_KEY = 'device'

interface Sealed {
  id: string
  encryptionKey?: string | null
  encryptedData?: string | null
  [field: string]: unknown
}

/**
 * Encrypts one field of a record with the system's key ring, so that it cannot be read in the files of this device.
 * Where the system has no secure storage, the field is not stored at all and lasts as long as the application runs.
 */
export function sealOnDevice(context: WorkerContext, field: string): FieldEncryption {
  const notStored = new Map<string, unknown>()

  async function seal(record: Sealed): Promise<Sealed> {
    if (!(field in record)) return record
    const value = record[field]
    notStored.delete(record.id)
    if (value === null || value === undefined) return { ...record, encryptedData: null }

    const data = JSON.stringify(value)
    const encryptedData = (await context.invoke('deviceService', 'subtle:encrypt', { data })).payload
    if (!encryptedData) notStored.set(record.id, value)
    return { ...record, [field]: null, encryptionKey: DEVICE_KEY, encryptedData }
  }

  async function openRecord(record: Sealed): Promise<Sealed> {
    const { encryptedData } = record
    if (notStored.has(record.id)) return { ...record, [field]: notStored.get(record.id) }
    if (!encryptedData) return record
    const text = (await context.invoke('deviceService', 'subtle:decrypt', { data: encryptedData })).payload
    return { ...record, encryptedData: null, [field]: text ? (JSON.parse(text) as unknown) : null }
  }

  return {
    shouldEncrypt: () => context.$config.platform === 'desktop',
    encryptContent: (_vaultId, record) => seal(record) as Promise<never>,
    encryptContentBulk: (_vaultId, records) => Promise.all(records.map(seal)) as Promise<never>,
    decryptData: (_vaultId, records) => Promise.all(records.map(openRecord)) as Promise<never>,
    createEncryptionKey: () => Promise.resolve(DEVICE_KEY),
    hasEncryptableProperties: record => field in record,
    clearEncryptedProperties: record => ({ ...record, [field]: null }),
    isIntegrationEncryptable: () => false,
  }
}
