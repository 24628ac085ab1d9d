import { memoize } from 'lodash-es'
import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import { useServices } from '@/services'
import type { LocalConfig } from '@/shared/records'
import { createRecordSaver } from '../records/createRecordSaver'
import { useKnownVaults } from '../vault/useKnownVaults'
import { defaultVaultSettings, type OwnCalendar, type VaultSettings } from './vaultSettings'

type SettingName = keyof VaultSettings
export interface OwnCalendarChange {
  vaultId: string
  value: Partial<OwnCalendar>
}

/**
 * The settings of the open vault. Each is a local configuration record under its own name, where the host looks up
 * the reminders of tasks and events.
 */
export const useVaultSettingsStore = defineStore('vaultSettings', () => {
  const services = useServices()
  const settings = shallowRef(defaultVaultSettings())
  /** One for each vault: a saver tells records apart by their ids, and settings have the same ones in all vaults. */
  const saverOf = memoize((_vaultId: string) =>
    createRecordSaver<LocalConfig>(services, async (vaultId, change) => {
      await services.workers.database.LocalConfig.save(vaultId, change)
    }),
  )

  async function refresh(): Promise<void> {
    const vaults = useKnownVaults()
    const vaultId = vaults.activeVaultId
    if (!vaultId) return
    const stored = await services.workers.database.LocalConfig.list(vaultId)
    if (vaultId === vaults.activeVaultId) settings.value = readSettings(stored)
  }

  async function update<Name extends SettingName>(
    name: Name,
    change: Partial<VaultSettings[Name]>,
    vaultId = useKnownVaults().activeVaultId,
  ): Promise<void> {
    if (!vaultId) return
    if (vaultId === useKnownVaults().activeVaultId) {
      settings.value = { ...settings.value, [name]: { ...settings.value[name], ...change } }
      await saverOf(vaultId).save(vaultId, { ...settings.value[name], id: name })
    } else {
      const stored = readSettings(await services.workers.database.LocalConfig.list(vaultId))
      await saverOf(vaultId).save(vaultId, { ...stored[name], ...change, id: name })
    }
  }

  async function updateIntegrationsOptions(options: VaultSettings['integrationsOptions']): Promise<void> {
    const current = settings.value.integrationsOptions
    const merged = Object.entries(options).map(([kind, changes]) => [kind, { ...current[kind], ...changes }])
    await update('integrationsOptions', Object.fromEntries(merged) as VaultSettings['integrationsOptions'])
  }

  return {
    defaultCalendar: computed((): OwnCalendar => settings.value.defaultCalendar),
    tasksInCalendarConfig: computed((): OwnCalendar => settings.value.tasksInCalendarConfig),
    pagesInCalendarConfig: computed((): OwnCalendar => settings.value.pagesInCalendarConfig),
    integrationsOptions: computed((): VaultSettings['integrationsOptions'] => settings.value.integrationsOptions),
    assistantOptions: computed((): VaultSettings['assistantOptions'] => settings.value.assistantOptions),
    sidebarOptions: computed((): VaultSettings['sidebarOptions'] => settings.value.sidebarOptions),
    refresh,
    updateDefaultCalendar: ({ vaultId, value }: OwnCalendarChange): Promise<void> =>
      update('defaultCalendar', value, vaultId),
    updateTasksInCalendarConfig: ({ vaultId, value }: OwnCalendarChange): Promise<void> =>
      update('tasksInCalendarConfig', value, vaultId),
    updatePagesInCalendarConfig: ({ vaultId, value }: OwnCalendarChange): Promise<void> =>
      update('pagesInCalendarConfig', value, vaultId),
    /** Changes the given options of each kind of integration, and keeps the others. */
    updateIntegrationsOptions,
    updateAssistantOptions: (options: Partial<VaultSettings['assistantOptions']>): Promise<void> =>
      update('assistantOptions', options),
    updateSidebarOptions: (options: Partial<VaultSettings['sidebarOptions']>): Promise<void> =>
      update('sidebarOptions', options),
  }
})

/** Fields that a record does not have keep their defaults. */
function readSettings(records: readonly LocalConfig[]): VaultSettings {
  const defaults = defaultVaultSettings()
  const names = Object.keys(defaults) as SettingName[]
  const entries = names.map(name => [name, { ...defaults[name], ...settingOf(records, name) }])
  return Object.fromEntries(entries) as VaultSettings
}

/**
 * The fields of a stored setting, without those that every record has. The record's `id` would replace that of a
 * calendar.
 */
function settingOf(records: readonly LocalConfig[], name: SettingName): Record<string, unknown> {
  const {
    id: _id,
    vaultId: _vaultId,
    createdAt: _createdAt,
    updatedAt: _updatedAt,
    ...setting
  } = records.find(record => record.id === name) ?? { id: name }
  return setting
}
