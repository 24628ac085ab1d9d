import type { KeySetOutcome } from '@/shared/bus/requests/database'

/** Why a key set was not stored, in words for the person. */
export const keySetFailures: Record<KeySetOutcome, string | undefined> = {
  stored: undefined,
  'has keys': 'Encryption was already enabled on another device. Use the passphrase that you chose there.',
  'changed meanwhile': 'Your account was just changed on another device. Please try again.',
  'signed out': 'Your session has ended. Sign in, then try again.',
  unreachable: 'The cloud could not be reached. Check your connection and try again.',
}
