import type { UnlockedKeys } from '../../keys/UnlockedKeys'
import type { SyncedRecord } from './SyncableService'

/** The backend and the way to it set these. */
const notProved = ['sealProof', 'revision', 'clientId', 'remoteUri', 'vaultId']

/**
 * A sealed text vouches only for itself. The backend could still give it to another record, or declare a page published
 * and have its next text sent in the clear. So every row of an encrypted vault bears a digest of all its fields.
 */
export function sealProofOf(keys: UnlockedKeys, vaultId: string, table: string, row: SyncedRecord): string {
  const fields = Object.keys(row).filter(field => !notProved.includes(field) && (row[field] ?? null) !== null)
  return keys.prove(JSON.stringify([vaultId, table, ...fields.sort().map(field => [field, row[field]])]))
}
