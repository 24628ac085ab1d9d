import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { OwnCalendar, VaultSettings } from './vaultSettings'

export interface OwnCalendarChange {
  vaultId: string
  value: Partial<OwnCalendar>
}

/** The settings of the active vault. */
export const useVaultSettingsStore = defineStore('vaultSettings', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The settings are not there yet')
  }

  const refresh = (): Promise<void> => pending()
  const updateDefaultCalendar = (change: OwnCalendarChange): Promise<void> => pending(change)
  const updateTasksInCalendarConfig = (change: OwnCalendarChange): Promise<void> => pending(change)
  const updatePagesInCalendarConfig = (change: OwnCalendarChange): Promise<void> => pending(change)
  /** The given keys of each kind of integration are laid over what is there. */
  const updateIntegrationsOptions = (options: VaultSettings['integrationsOptions']): Promise<void> => pending(options)
  const updateAssistantOptions = (options: Partial<VaultSettings['assistantOptions']>): Promise<void> =>
    pending(options)
  const updateSidebarOptions = (options: Partial<VaultSettings['sidebarOptions']>): Promise<void> => pending(options)

  return {
    defaultCalendar: computed((): OwnCalendar => pending()),
    tasksInCalendarConfig: computed((): OwnCalendar => pending()),
    pagesInCalendarConfig: computed((): OwnCalendar => pending()),
    integrationsOptions: computed((): VaultSettings['integrationsOptions'] => pending()),
    assistantOptions: computed((): VaultSettings['assistantOptions'] => pending()),
    sidebarOptions: computed((): VaultSettings['sidebarOptions'] => pending()),
    refresh,
    updateDefaultCalendar,
    updateTasksInCalendarConfig,
    updatePagesInCalendarConfig,
    updateIntegrationsOptions,
    updateAssistantOptions,
    updateSidebarOptions,
  }
})
