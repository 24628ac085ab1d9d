import { defineStore } from 'pinia'
import { computed, markRaw, shallowReactive, shallowRef } from 'vue'
import type { Vault, VaultPreferences } from '@/shared/records'
import { lookup } from '../records/getters'
import { RecordTable } from '../records/RecordTable'

/**
 * `toBeDeleted` marks the last vault while the page "/no-vault", which then deletes it, is being opened. Never stored.
 */
export type WindowVault = Vault & { toBeDeleted?: boolean }

const noPreferences: VaultPreferences = Object.freeze({})

/**
 * Which vaults there are and which one is open, for the stores that the vault store itself imports. Only the vault
 * store changes it.
 */
export const useKnownVaults = defineStore('knownVaults', () => {
  const vaults = new RecordTable<WindowVault>()
  const activeId = shallowRef<string | null>(null)
  const arrivingIds = shallowReactive(new Set<string>())
  const unnamedIds = shallowReactive(new Set<string>())
  const active = computed((): WindowVault | null => (activeId.value ? vaults.get(activeId.value) : null))

  return {
    byId: lookup((id: string): WindowVault | null => vaults.get(id)),
    active,
    activeVaultId: computed((): string | null => activeId.value),
    preferences: computed((): VaultPreferences => active.value?.preferences ?? noPreferences),
    /** Whether an import, or the first load from the cloud, may still bring records of the open vault. */
    isArriving: computed((): boolean => arrivingIds.has(activeId.value ?? '')),
    /** Whether the search may not know yet the names of all that arrives. */
    areNamesArriving: computed((): boolean => unnamedIds.has(activeId.value ?? '')),
    writable: markRaw({ vaults, activeId, arrivingIds, unnamedIds }),
  }
})
