import { defineStore } from 'pinia'
import { computed, shallowReactive } from 'vue'
import { useServices } from '@/services'
import { LocalConfigKey } from '@/shared/constants'
import type { LocalConfig, TabGroup } from '@/shared/records'
import { lookup } from '../records/getters'
import { useKnownVaults } from '../vault/useKnownVaults'

/** How task lists are shown in this vault on this device. */
export interface TaskViewSettings {
  showCompleted: boolean
  sortBy: string
  groupBy: string
  filterByLabels: string[]
  filterByDocument: string | null
}

const defaultTaskView: TaskViewSettings = {
  showCompleted: false,
  sortBy: 'manual',
  groupBy: 'document',
  filterByLabels: [],
  filterByDocument: null,
}

/** What this device remembers of the open vault's screens. */
export const useVaultConfigStore = defineStore('vaultConfig', () => {
  const services = useServices()
  const records = shallowReactive(new Map<string, LocalConfig>())
  let latestLoad = 0
  let runningSaves = 0

  const tabGroups = computed((): { tabGroups: TabGroup[] } => {
    const saved = records.get(LocalConfigKey.TAB_SETTINGS)
    return { tabGroups: [], ...saved }
  })

  async function initialize(): Promise<void> {
    const vaultId = useKnownVaults().activeVaultId
    if (!vaultId) return
    const load = ++latestLoad
    const stored = await services.workers.database.LocalConfig.list(vaultId)
    if (load !== latestLoad) return
    records.clear()
    for (const record of stored) records.set(record.id, record)
  }

  function clear(): void {
    latestLoad++
    records.clear()
  }

  /** The database keeps the fields that were not given. */
  function save(change: LocalConfig): void {
    const vaultId = useKnownVaults().activeVaultId
    if (!vaultId) return
    records.set(change.id, { ...records.get(change.id), ...change })
    runningSaves++
    void services.workers.database.LocalConfig.save(vaultId, change)
      .catch((error: unknown) => {
        console.error(`The configuration ${change.id} could not be saved`, error)
      })
      .finally(() => runningSaves--)
  }

  return {
    taskViewSettings: computed((): TaskViewSettings => {
      const saved = records.get(LocalConfigKey.TASK_VIEW_SETTINGS)
      return { ...defaultTaskView, ...saved }
    }),
    /** The whole saved layout. */
    tabGroups,
    /** False while a change, such as a tab that was opened, is on its way to the database. */
    isSaved: lookup((): boolean => runningSaves === 0),
    initialize,
    refresh: initialize,
    storeAgain: (): void => [...records.values()].forEach(save),
    clear,
    updateTaskViewSettings: (settings: Partial<TaskViewSettings>): void =>
      save({ id: LocalConfigKey.TASK_VIEW_SETTINGS, ...settings }),
    updateTabGroups: (groups: TabGroup[]): void => save({ id: LocalConfigKey.TAB_SETTINGS, tabGroups: groups }),
  }
})
