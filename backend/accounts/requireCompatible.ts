import type { IncomingHttpHeaders } from 'node:http'
import { versionHeader } from '@/shared/cloud/contract'
import { isOlderVersion } from '@/shared/isOlderVersion'
import type { User } from '@/shared/records'
import { Refusal } from '../http/Refusal'
import type { Records } from '../records/Records'

/** The last version of the application that does not tell which one it is. */
const lastSilentVersion = '1.20.4'

/**
 * Whether this change of a user's record raises the oldest version of the application that may still sync the account.
 */
export function isRaised(before: Partial<User> | undefined, after: Partial<User> | undefined): boolean {
  return isOlderVersion(before?.compatibility?.minimal ?? '0.0.0', after?.compatibility?.minimal ?? '')
}

/**
 * Refuses a version that is too old for the account. It may run on for weeks on some device, and must neither get what
 * newer ones have written nor write over it.
 */
export function requireCompatible(records: Records, userId: string, headers: IncomingHttpHeaders): void {
  const user: Partial<User> | undefined = records.find({ userId, vaultId: '' }, 'user', userId)
  const version = String(headers[versionHeader] ?? lastSilentVersion)
  if (isOlderVersion(version, user?.compatibility?.minimal ?? ''))
    throw new Refusal(403, 'the account is synced by newer versions of the application')
}
