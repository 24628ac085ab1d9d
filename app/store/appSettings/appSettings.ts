import type { ColorId, DateFormat, IntegrationType, ThemeMode, TimeFormat } from '@/shared/constants'

export type ColorScheme = 'DARK' | 'LIGHT'

export interface EditorOptions {
  wide: boolean
  spellcheck: boolean
  /** Completed tasks stay in the agenda of a day. */
  agendaShowCompleted: boolean
}
export interface CalendarOptions {
  /** 0 is Sunday. */
  weekdayStart: number
}
export interface DateTimeOptions {
  timeFormat: TimeFormat
  dateFormat: DateFormat
}
export interface AssistantUsage {
  usage: number
  lastUsageDate: Date
}

/** What a person chose for all vaults and, with an account, for all devices. */
export interface AppSettings {
  editorOptions: EditorOptions
  calendarOptions: CalendarOptions
  dateTimeOptions: DateTimeOptions
  platformOptions: { windowsTray: boolean }
  quickCaptureOptions: { allowQuickCapture: boolean }
  assistantOptions: AssistantUsage
  theme: ThemeMode
  appColor: ColorId
  integrationPlaceholders: { dismissed: IntegrationType[] }
}
