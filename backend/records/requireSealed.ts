import { mustBeSealed } from '@/shared/cloud/contract'
import { Refusal } from '../http/Refusal'
import type { Records, Scope, StoredRecord } from './Records'

/** Once an account has keys, nothing is kept that a device sends which has not heard of them yet. */
export function requireSealed(records: Records, { userId, vaultId }: Scope, changes: StoredRecord[]): void {
  if (!vaultId || changes.every(change => 'sealProof' in change)) return
  const user = records.find({ userId, vaultId: '' }, 'user', userId)
  if (user?.['privateKeys']) throw new Refusal(mustBeSealed, 'the account is encrypted')
}
