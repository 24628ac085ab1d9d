import { mustBeSealed } from '@/shared/cloud/contract'
import { Refusal } from '../http/Refusal'
import type { Records, Scope, SentRecord } from './Records'

/**
 * Refuses records in the clear once an account has keys, and those that are sealed with other keys than it has. They
 * come from a device that has not heard of the keys yet, and the others could not read them.
 */
export function requireSealed(records: Records, { userId, vaultId }: Scope, changes: SentRecord[]): void {
  if (!vaultId) return
  const user = records.find({ userId, vaultId: '' }, 'user', userId)
  const isFitting = (change: SentRecord) => {
    if (!user?.['privateKeys']) return !change.sealedFor
    const presentId = user['keySetId'] ?? change.sealedFor
    return 'sealProof' in change && (!change.sealedFor || change.sealedFor === presentId)
  }
  if (!changes.every(isFitting)) throw new Refusal(mustBeSealed, 'the account has other keys, or is encrypted')
}
