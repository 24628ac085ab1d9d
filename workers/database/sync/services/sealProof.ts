import type { UnlockedKeys } from '../../sealing/UnlockedKeys'
import type { SyncedRecord } from './SyncableService'

/** Fields that the backend or the transport sets. */
const notProved = ['sealProof', 'sealedFor', 'revision', 'clientId', 'remoteUri', 'vaultId']

/**
 * A digest of all fields of a row, made with the account's keys. Encryption alone protects only the text. The backend
 * could still attach it to another record, or mark a page as published, so that devices send its next text in the
 * clear.
 */
export function sealProofOf(keys: UnlockedKeys, vaultId: string, table: string, row: SyncedRecord): string {
  const fields = Object.keys(row).filter(field => !notProved.includes(field) && (row[field] ?? null) !== null)
  return keys.prove(JSON.stringify([vaultId, table, ...fields.sort().map(field => [field, row[field]])]))
}
