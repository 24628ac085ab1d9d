import type { SyncStatusCode } from '@/shared/constants'
import type { Integration } from '@/shared/records'

/** Ties the databases to the cloud. There is none while no vault can live there. */
export interface CloudSync {
  /** The configuration database; resolves when it has been brought up to date once. */
  connectConfiguration(): Promise<void>
  disconnectConfiguration(): Promise<void>
  /** A vault; resolves when it has been brought up to date once. */
  registerVault(vaultId: string): Promise<void>
  /** The vault leaves the cloud. */
  unregisterVault(vaultId: string): Promise<void>
  connectVault(vaultId: string): Promise<void>
  disconnectVault(vaultId: string, deleteNodes?: boolean): Promise<void>
  statusOf(vaultId: string): Promise<SyncStatusCode>
}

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
