import type { Integration } from '@/shared/records'

/** The keys of the signed-in user. Without them nothing is sealed. */
export interface AccountKeys {
  readonly isEncryptionUnlocked: boolean
  isEncryptionEnabledForUser(): Promise<boolean>
  unlockPrivateKeys(key: Uint8Array, userId: string): Promise<boolean>
  restoreSessionKey(data: Uint8Array, userId: string): Promise<boolean>
  encryptVault(vaultId: string): Promise<void>
  encryptAllRemoteVaults(): Promise<void>
  createRecoveryKey(): Promise<unknown>
  decryptAndVerifyRecoveryKey(id: string, recoveryKey: string): Promise<{ isValid: boolean; keys: unknown }>
  decryptIntegrations(integrations: Integration[]): Promise<Integration[]>
}
