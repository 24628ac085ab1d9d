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
 *
 * It holds the tokens of an account, so it opens only while the application has the address of the backend that gave
 * them. At another one it stays as it is stored, until somebody signs in there.
 */
export function sealOnDevice(context: WorkerContext, field: string): FieldEncryption {
  const notStored = new Map<string, unknown>()

  async function seal(record: Sealed): Promise<Sealed> {
    if (!(field in record)) return record
    const value = record[field]
    notStored.delete(record.id)
    if (value === null || value === undefined) return { ...record, encryptedData: null }

    const data = JSON.stringify({ ...value, backend: context.$config.baseUrl })
    const encryptedData = (await context.invoke('deviceService', 'subtle:encrypt', { data })).payload
    if (!encryptedData) notStored.set(record.id, value)
    return { ...record, [field]: null, encryptionKey: DEVICE_KEY, encryptedData }
  }

  async function openRecord(record: Sealed): Promise<Sealed> {
    const { encryptedData } = record
    if (notStored.has(record.id)) return { ...record, [field]: notStored.get(record.id) }
    if (!encryptedData) return record
    const text = (await context.invoke('deviceService', 'subtle:decrypt', { data: encryptedData })).payload
    const { backend, ...value } = JSON.parse(text || '{}') as { backend?: string }
    return { ...record, encryptedData: null, [field]: backend === context.$config.baseUrl ? value : null }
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
