import { mustBeSealed } from '@/shared/cloud/contract'
import { Refusal } from '../http/Refusal'
import type { Records, Scope, StoredRecord } from './Records'

/**
 * Refuses records in the clear once an account has keys. They come from a device that has not heard of the keys yet.
 */
export function requireSealed(records: Records, { userId, vaultId }: Scope, changes: StoredRecord[]): void {
  if (!vaultId || changes.every(change => 'sealProof' in change)) return
  const user = records.find({ userId, vaultId: '' }, 'user', userId)
  if (user?.['privateKeys']) throw new Refusal(mustBeSealed, 'the account is encrypted')
}
