import { defineStore } from 'pinia'
import { computed, ref, shallowRef, watch } from 'vue'
import { RepositoryClient } from '@/bus/database/RepositoryClient'
import { useServices } from '@/services'
import { colorTable, ThemeMode, type ColorId, type IntegrationType, type ThemeColor } from '@/shared/constants'
import { asList } from '../records/changes'
import { createRecordSaver } from '../records/createRecordSaver'
import {
  APP_SETTINGS_ID,
  readAppSettings,
  type AppSettings,
  type AssistantUsage,
  type ColorScheme,
} from './appSettings'
import { rememberedTheme, rememberTheme, systemColorScheme } from './themeMemory'

type StoredSettings = Partial<AppSettings> & { id: string }

/** The host reads these settings before there is a window, so it gets a copy. */
function copyToHost(key: string, setting: () => boolean): void {
  watch(setting, isOn => window.hostBridge?.store.set(key, isOn))
}

/** The settings that follow a person rather than a vault or a device. */
export const useAppSettingsStore = defineStore('appSettings', () => {
  const services = useServices()
  /** Only what somebody has chosen is stored: the rest depends on where they are. */
  const chosen = shallowRef<Partial<AppSettings>>({ theme: rememberedTheme() })
  const settings = computed(() => readAppSettings({ ...chosen.value }))
  const saver = createRecordSaver<StoredSettings>(services, async (_vaultId, change) => {
    await new RepositoryClient<StoredSettings>(services.workers.database, 'appSettings').save('', change)
  })
  /** What the system prefers. Never stored. */
  const prefersColorScheme = ref(systemColorScheme())

  const theme = computed((): ColorScheme => {
    // The phone's screens are always dark.
    if (services.config.platform === 'mobile') return 'DARK'
    const chosen = settings.value.theme
    return chosen === ThemeMode.OS ? prefersColorScheme.value : chosen
  })
  watch(theme, rememberTheme)
  copyToHost('platformOptions.windowsTray', () => settings.value.platformOptions.windowsTray)
  copyToHost('quickCaptureOptions.allowQuickCapture', () => settings.value.quickCaptureOptions.allowQuickCapture)

  async function refresh(): Promise<void> {
    const stored = await services.workers.database.retrieve<StoredSettings>('', 'appSettings', APP_SETTINGS_ID)
    if (stored) chosen.value = stored
  }

  async function save(change: Partial<AppSettings>): Promise<void> {
    chosen.value = { ...chosen.value, ...change }
    await saver.save('', { ...change, id: APP_SETTINGS_ID })
  }

  /** Changes some options of a group, and keeps the others. */
  function updater<Name extends keyof AppSettings>(name: Name) {
    return (options: Partial<AppSettings[Name]>): Promise<void> =>
      save({ [name]: { ...(chosen.value[name] as object), ...(options as object) } })
  }

  async function dismissIntegrationPlaceholder(type: IntegrationType): Promise<void> {
    const { dismissed } = settings.value.integrationPlaceholders
    if (!dismissed.includes(type)) await save({ integrationPlaceholders: { dismissed: [...dismissed, type] } })
  }

  function indexedDBUpdate(stored: StoredSettings | readonly StoredSettings[]): void {
    const own = asList(stored).find(record => record.id === APP_SETTINGS_ID)
    if (own) chosen.value = own
  }

  return {
    editorOptions: computed((): AppSettings['editorOptions'] => settings.value.editorOptions),
    calendarOptions: computed((): AppSettings['calendarOptions'] => settings.value.calendarOptions),
    dateTimeOptions: computed((): AppSettings['dateTimeOptions'] => settings.value.dateTimeOptions),
    platformOptions: computed((): AppSettings['platformOptions'] => settings.value.platformOptions),
    quickCaptureOptions: computed((): AppSettings['quickCaptureOptions'] => settings.value.quickCaptureOptions),
    assistantOptions: computed((): AssistantUsage => settings.value.assistantOptions),
    /** What the person chose: "DARK", "LIGHT" or "OS". */
    selectedTheme: computed((): ThemeMode => settings.value.theme),
    /** The theme in force. */
    theme,
    appColor: computed((): ColorId => settings.value.appColor),
    /** The chosen colour as the theme in force shows it. */
    accentColor: computed((): ThemeColor & { id: ColorId } => {
      const id = settings.value.appColor
      return { id, ...colorTable[id][theme.value] }
    }),
    /** 0 is Sunday; begins with the chosen first day. */
    calendarWeekDays: computed((): readonly number[] => {
      const { weekdayStart } = settings.value.calendarOptions
      return [0, 1, 2, 3, 4, 5, 6].map(day => (day + weekdayStart) % 7)
    }),
    dismissedIntegrationPlaceholders: computed(
      (): readonly IntegrationType[] => settings.value.integrationPlaceholders.dismissed,
    ),
    updateEditorOptions: updater('editorOptions'),
    updateCalendarOptions: updater('calendarOptions'),
    updateDateTimeOptions: updater('dateTimeOptions'),
    updatePlatformOptions: updater('platformOptions'),
    updateQuickCaptureOptions: updater('quickCaptureOptions'),
    updateAssistantOptions: updater('assistantOptions'),
    resetAssistantUsage: (): Promise<void> => save({ assistantOptions: { usage: 0, lastUsageDate: new Date() } }),
    updateThemeOptions: (chosen: ThemeMode): Promise<void> => save({ theme: chosen }),
    updatePrefersColorScheme: (scheme: ColorScheme): void => void (prefersColorScheme.value = scheme),
    updateAppColor: (color: ColorId): Promise<void> => save({ appColor: color }),
    dismissIntegrationPlaceholder,
    refresh,
    storeAgain: (): Promise<void> => save(chosen.value),
    indexedDBUpdate,
    indexedDBDelete: (): void => void (chosen.value = {}),
  }
})
