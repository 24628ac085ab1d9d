import { omit } from 'lodash-es'
import type { WorkerContext } from '../context'
import type { FieldEncryption } from './FieldEncryption'
import { openFile, sealFile } from './sealFile'

interface Sealed {
  id: string
  data?: unknown
  encryptionKey?: string | null
  encryptedData?: string | null
}

/** Stands in place of the key where only this device can open the data. */
const THIS_DEVICE = 'device:'

/**
 * The bytes of an image are encrypted into a text "key:data". The cloud stores that text alone, so the key has to be in
 * it. A file that a person has just chosen is stored in a form that takes less time, and gets this one when it is sent.
 */
export function joinKeyAndData(context: WorkerContext, encryption: FieldEncryption): FieldEncryption {
  const unlockedKeys = () => context.$deviceService.keys.unlocked

  async function encryptContent<Row extends Sealed>(vaultId: string, record: Row, stored: Row | null): Promise<Row> {
    const keys = unlockedKeys()
    if (!keys || !(record.data instanceof Blob)) return join(await encryption.encryptContent(vaultId, record, stored))
    return { ...omit(record, 'data'), encryptedData: THIS_DEVICE + (await sealFile(keys, record.data)) } as Row
  }

  async function decrypt<Row extends Sealed>(vaultId: string, record: Row): Promise<Row> {
    const { encryptedData } = record
    if (!encryptedData?.startsWith(THIS_DEVICE)) return (await encryption.decryptData(vaultId, [separate(record)]))[0]!
    const keys = unlockedKeys()
    const data = keys && (await openFile(keys, encryptedData.slice(THIS_DEVICE.length)))
    return data ? ({ ...omit(record, 'encryptedData'), data } as Row) : record
  }

  return {
    ...encryption,
    encryptContent,
    encryptContentBulk: (vaultId, records) => Promise.all(records.map(record => encryptContent(vaultId, record, null))),
    decryptData: (vaultId, records) => Promise.all(records.map(record => decrypt(vaultId, record))),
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
