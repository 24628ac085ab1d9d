import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { ColorId, IntegrationType, ThemeColor, ThemeMode } from '@/shared/constants'
import type { AppSettings, AssistantUsage, ColorScheme } from './appSettings'

/** The settings that follow a person rather than a vault or a device. */
export const useAppSettingsStore = defineStore('appSettings', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The settings are not there yet')
  }

  const updateEditorOptions = (options: Partial<AppSettings['editorOptions']>): Promise<void> => pending(options)
  const updateCalendarOptions = (options: Partial<AppSettings['calendarOptions']>): Promise<void> => pending(options)
  const updateDateTimeOptions = (options: Partial<AppSettings['dateTimeOptions']>): Promise<void> => pending(options)
  const updatePlatformOptions = (options: Partial<AppSettings['platformOptions']>): Promise<void> => pending(options)
  const updateQuickCaptureOptions = (options: Partial<AppSettings['quickCaptureOptions']>): Promise<void> =>
    pending(options)
  const updateAssistantOptions = (options: Partial<AssistantUsage>): Promise<void> => pending(options)
  const resetAssistantUsage = (): Promise<void> => pending()
  const updateThemeOptions = (theme: ThemeMode): Promise<void> => pending(theme)
  const updatePrefersColorScheme = (scheme: ColorScheme): void => pending(scheme)
  const updateAppColor = (color: ColorId): Promise<void> => pending(color)
  const dismissIntegrationPlaceholder = (type: IntegrationType): Promise<void> => pending(type)
  const refresh = (): Promise<void> => pending()
  const indexedDBUpdate = (settings: unknown): void => pending(settings)
  const indexedDBDelete = (): void => pending()

  return {
    editorOptions: computed((): AppSettings['editorOptions'] => pending()),
    calendarOptions: computed((): AppSettings['calendarOptions'] => pending()),
    dateTimeOptions: computed((): AppSettings['dateTimeOptions'] => pending()),
    platformOptions: computed((): AppSettings['platformOptions'] => pending()),
    quickCaptureOptions: computed((): AppSettings['quickCaptureOptions'] => pending()),
    assistantOptions: computed((): AssistantUsage => pending()),
    /** What the person chose: "DARK", "LIGHT" or "OS". */
    selectedTheme: computed((): ThemeMode => pending()),
    /** The theme in force. */
    theme: computed((): ColorScheme => pending()),
    appColor: computed((): ColorId => pending()),
    /** The chosen colour as the theme in force shows it. */
    accentColor: computed((): ThemeColor & { id: ColorId } => pending()),
    /** 0 is Sunday; begins with the chosen first day. */
    calendarWeekDays: computed((): readonly number[] => pending()),
    dismissedIntegrationPlaceholders: computed((): readonly IntegrationType[] => pending()),
    updateEditorOptions,
    updateCalendarOptions,
    updateDateTimeOptions,
    updatePlatformOptions,
    updateQuickCaptureOptions,
    updateAssistantOptions,
    resetAssistantUsage,
    updateThemeOptions,
    updatePrefersColorScheme,
    updateAppColor,
    dismissIntegrationPlaceholder,
    refresh,
    indexedDBUpdate,
    indexedDBDelete,
  }
})
