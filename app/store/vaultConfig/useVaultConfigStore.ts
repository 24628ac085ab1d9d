import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { TabGroup } from '@/shared/records'

/** How task lists are shown in this vault on this device. */
export interface TaskViewSettings {
  showCompleted: boolean
  sortBy: string
  groupBy: string
  filterByLabels: string[]
  filterByDocument: string | null
}

/** What this device remembers of the active vault's screens. */
export const useVaultConfigStore = defineStore('vaultConfig', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The configuration is not there yet')
  }

  const initialize = (): Promise<void> => pending()
  const refresh = (): void => pending()
  const clear = (): Promise<void> => pending()
  const updateTaskViewSettings = (settings: Partial<TaskViewSettings>): void => pending(settings)
  const updateTabGroups = (groups: TabGroup[]): void => pending(groups)

  return {
    taskViewSettings: computed((): TaskViewSettings => pending()),
    /** The whole saved layout. */
    tabGroups: computed((): { tabGroups: TabGroup[] } => pending()),
    initialize,
    refresh,
    clear,
    updateTaskViewSettings,
    updateTabGroups,
  }
})
