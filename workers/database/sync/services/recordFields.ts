import { isSame } from '../../base/Fields'
import { sealedTextOf } from '../../base/records/Draft'
import type { SyncableService, SyncedRecord } from './SyncableService'

/**
 * Never sent nor received. A path from another device would decide which file of this computer is written. The others
 * belong to one window, or to one device and the backend.
 */
const alwaysOwn = [
  'filepath',
  'isOnDisk',
  'updateId',
  'encrypted',
  'awaitsText',
  'found',
  'revision',
  'baseRevision',
  'sealProof',
  'sealedFor',
]
const alwaysQuiet = ['id', 'vaultId', 'clientId', 'updatedAt', 'mdContent']

export function isOwnField({ ownFields }: SyncableService, field: string): boolean {
  return alwaysOwn.includes(field) || Boolean(ownFields?.includes(field))
}

/** Whether a change of the field has to be sent to other devices. */
export function isNews(service: SyncableService, field: string): boolean {
  return !isOwnField(service, field) && !alwaysQuiet.includes(field) && !service.quietFields?.includes(field)
}

/** The key and the sealed text belong together, so both come from the cloud's row. */
export function isWritten(service: SyncableService, field: string): boolean {
  return isNews(service, field) && field !== 'encryptionKey' && field !== 'encryptedData'
}

/** The record as it is sent or received, without fields of this device and without names that read as a key path. */
export function filterOutProperties(service: SyncableService, record: SyncedRecord): SyncedRecord {
  const travels = ([field]: [string, unknown]) =>
    !isOwnField(service, field) && !field.includes('.') && !(field in Object.prototype) && field !== 'prototype'
  return { ...Object.fromEntries(Object.entries(record).filter(travels)), id: record.id }
}

/** What is remembered of a row in the cloud. Its markdown can be made again from the text. */
export function keptRow(service: SyncableService, row: SyncedRecord): SyncedRecord | undefined {
  return service.keepsRows ? { ...filterOutProperties(service, row), mdContent: undefined } : undefined
}

export function differingFields(record: Partial<SyncedRecord>, other: Partial<SyncedRecord>): string[] {
  return Object.keys({ ...record, ...other }).filter(field => !isSame(record[field], other[field]))
}

/**
 * Whether a record is encrypted with the account's keys. The configuration is encrypted in other ways, which the sync
 * does not touch.
 */
export function isSealed(service: SyncableService, record: SyncedRecord | null | undefined): boolean {
  return service.isEncryptableInProtocol && Boolean(sealedTextOf(record))
}

/** In the order given. One that cannot be opened comes back sealed. */
export function openRecords(
  service: SyncableService,
  vaultId: string,
  records: SyncedRecord[],
): Promise<SyncedRecord[]> {
  return service.isEncryptableInProtocol ? service.indexedDB.open(vaultId, records) : Promise.resolve(records)
}
