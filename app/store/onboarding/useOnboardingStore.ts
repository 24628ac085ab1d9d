import { defineStore } from 'pinia'
import { ref } from 'vue'
import { DEFAULT_VAULT_COLOR } from '@/shared/constants'
import type { Vault } from '@/shared/records'

/** The choices for a vault that is about to be made. */
export interface NewVaultConfig {
  /** The folder that is to hold the vault's folder, or with `openExisting` that folder itself. */
  filepath: string | null
  name: string
  color: string
  openExisting: boolean
  type: Vault['type']
  ICSUrl: string | null
  appleCalendarAccess: number | null
}

export const useOnboardingStore = defineStore('onboarding', () => {
  const config = ref(newVaultDefaults())

  function update(choices: Partial<NewVaultConfig>): void {
    config.value = { ...config.value, ...choices }
  }
  function clear(): void {
    config.value = newVaultDefaults()
  }

  return { config, update, clear }
})

function newVaultDefaults(): NewVaultConfig {
  return {
    filepath: null,
    name: '',
    color: DEFAULT_VAULT_COLOR,
    openExisting: false,
    type: 'remote',
    ICSUrl: null,
    appleCalendarAccess: null,
  }
}
