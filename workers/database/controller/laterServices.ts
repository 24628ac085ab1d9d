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

/** What the assistant asks about a vault's content. */
export interface AssistantContent {
  getRelevantContent(vaultId: string, propertiesMatch: unknown): Promise<unknown[]>
  getMyselfFromIntegrations(vaultId: string): Promise<{ github?: unknown; jira?: unknown }>
}
