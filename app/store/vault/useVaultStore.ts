import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { CloudVaultState, SyncStatusCode } from '@/shared/constants'
import type { Vault, VaultPreferences } from '@/shared/records'
import type { Change } from '../records/changes'
import { lookup } from '../records/getters'

/** `toBeDeleted` marks the last vault until the page that follows has deleted it. Never stored. */
export type WindowVault = Vault & { toBeDeleted?: boolean }

export interface VaultProgress {
  state: CloudVaultState
  info?: { loaded?: number; total?: number; timeRemaining?: number; [field: string]: unknown }
}
export interface VaultStatus {
  cloudStatus?: VaultProgress
  deviceStatus?: VaultProgress
  status?: VaultProgress
}
export type VaultTarget = string | { id: string | null; redirect?: boolean }

/** The vaults this device knows, and the one that is open. */
export const useVaultStore = defineStore('vault', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The vaults are not there yet')
  }

  const byId = (id: string): WindowVault | null => pending(id)
  const color = (id: string): string => pending(id)
  const vaultStatus = (id: string): VaultStatus | null => pending(id)
  const syncStatus = (id: string): SyncStatusCode | null => pending(id)

  const initialize = (redirect = true): Promise<void> => pending(redirect)
  const activate = (target: VaultTarget): Promise<void> => pending(target)
  const reloadData = (id: string | null): Promise<void> => pending(id)
  const clearStoreVaultData = (): Promise<void> => pending()
  const removeSyncedVaults = (): Promise<void> => pending()
  const update = (vault: Change<WindowVault>): Promise<void> => pending(vault)
  const indexedDBUpdate = (vaults: unknown): Promise<void> => pending(vaults)
  const indexedDBDelete = (ids: string | string[]): Promise<void> => pending(ids)
  const deleteVault = (id: string): Promise<void> => pending(id)
  const deleteLastVault = (id: string): Promise<void> => pending(id)
  const createWebVault = (): Promise<void> => pending()
  const createMobileVault = (): Promise<void> => pending()
  const setSyncStatus = (change: { status: SyncStatusCode; vaultId: string }): void => pending(change)
  const setVaultStatus = (change: VaultStatus & { vaultId: string }): void => pending(change)

  return {
    list: computed((): readonly WindowVault[] => pending()),
    byId: lookup(byId),
    active: computed((): WindowVault | null => pending()),
    activeVaultId: computed((): string | null => pending()),
    local: computed((): readonly WindowVault[] => pending()),
    isActiveLocal: computed((): boolean => pending()),
    color: lookup(color),
    preferences: computed((): VaultPreferences => pending()),
    vaultStatus: lookup(vaultStatus),
    syncStatus: lookup(syncStatus),

    initialize,
    activate,
    reloadData,
    clearStoreVaultData,
    removeSyncedVaults,
    update,
    indexedDBUpdate,
    indexedDBDelete,
    delete: deleteVault,
    deleteLastVault,
    createWebVault,
    createMobileVault,
    setSyncStatus,
    setVaultStatus,
  }
})
