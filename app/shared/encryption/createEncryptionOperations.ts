/*
 * Answers requests to seal and open records and texts. A record carries its own key, sealed to the
 * user's key pair: that key is opened first, then the record's content is sealed or opened with
 * it. All operations share one registry, and so its cache of the agreed key and opened texts.
 * Single requests throw when something fails, while opening records in bulk logs the failure and
 * goes on.
 */
import type { EncryptionRequests, SealedRecord } from '../bus/requests/encryption'
import { DatagramRegistry } from './DatagramRegistry'
import { recordDatagrams } from './datagrams'
import type { KeyPair } from './UserKeySet'

/** A value that was sealed whole may have been sealed before. */
const MOST_LAYERS = 6

export type EncryptionOperations = {
  /**
   * A request that is added to EncryptionRequests does not compile until it has an operation here
   * with the matching payload and reply.
   */
  [Name in keyof EncryptionRequests]: (
    payload: EncryptionRequests[Name]['payload'],
  ) => EncryptionRequests[Name]['reply']
}

/** What the encryption worker answers. For a few records the database worker does the same itself. */
export function createEncryptionOperations(): EncryptionOperations {
  const registry = new DatagramRegistry()
  for (const datagram of recordDatagrams) registry.registerDatagram(datagram)

  const sealText = (text: string, keys: KeyPair) => registry.asymmetric.encrypt(text, keys.privateKey, keys.publicKey)
  const openText = (text: string, keys: KeyPair) => registry.asymmetric.decrypt(text, keys.privateKey, keys.publicKey)
  const getEncryptionKey = (item: SealedRecord, keys: KeyPair) => openText(item.encryptionKey ?? '', keys)

  function sealRecord(type: string, record: SealedRecord, keys: KeyPair): string {
    return registry.symmetric(type).encrypt(record, getEncryptionKey(record, keys))
  }

  function openLayer(type: string, record: SealedRecord, keys: KeyPair): SealedRecord {
    return registry.symmetric(type).decrypt(record.encryptedData ?? '', getEncryptionKey(record, keys))
  }

  function openRecord(type: string, record: SealedRecord, keys: KeyPair): SealedRecord {
    // An empty entry, or a record without sealed data or without a key, comes back as it is.
    if (!record?.encryptedData || !record.encryptionKey) return record
    try {
      let value = record
      // For a record sealed twice, the first round opens the outer layer, whose value still has
      // encryptedData, and the second opens the inner one, where the loop ends. Each layer is
      // opened with the key that its own value carries. After six rounds the value is returned
      // even if it is still sealed.
      for (let layer = 0; layer < MOST_LAYERS && value.encryptedData; layer++) value = openLayer(type, value, keys)
      return value
    } catch (error) {
      console.error(`A ${type} could not be opened`, error)
      // The record as it came in, even if some outer layers did open, so one failure does not lose
      // the rest of the list.
      return record
    }
  }

  return {
    'encrypt symmetric': ({ type, data, keys }) => sealRecord(type, data, keys),
    'decrypt symmetric': ({ type, data, keys }) => openLayer(type, data, keys),
    'encrypt symmetric bulk': ({ type, data, keys }) =>
      data.map(record => (record?.encryptionKey ? sealRecord(type, record, keys) : record)),
    'decrypt symmetric bulk': ({ type, data, keys }) => data.map(record => openRecord(type, record, keys)),
    'encrypt asymmetric': ({ data, keys }) => sealText(data, keys),
    'decrypt asymmetric': ({ data, keys }) => openText(data, keys),
    'encrypt asymmetric bulk': ({ data, keys }) => data.map(text => sealText(text, keys)),
    'decrypt asymmetric bulk': ({ data, keys }) => data.map(text => openText(text, keys)),
  }
}
