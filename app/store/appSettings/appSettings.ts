import { ColorId, DateFormat, ThemeMode, TimeFormat, type IntegrationType } from '@/shared/constants'
import type { WeekStart } from '@/shared/dates/ranges'
import { defaultDateTimeOptions, weekStartIn } from '@/shared/dates/timeLabels'
import { localTimeZone } from '@/shared/dates/timeZones'

export type ColorScheme = 'DARK' | 'LIGHT'

export interface AssistantUsage {
  /** How many questions were asked on that day. */
  usage: number
  lastUsageDate: Date
}

/** What a person chose for all vaults and, with an account, for all devices. */
export interface AppSettings {
  editorOptions: {
    wide: boolean
    spellcheck: boolean
    /** Completed tasks stay in the agenda of a day. */
    agendaShowCompleted: boolean
  }
  calendarOptions: { weekdayStart: WeekStart }
  dateTimeOptions: { timeFormat: TimeFormat; dateFormat: DateFormat }
  platformOptions: { windowsTray: boolean }
  quickCaptureOptions: { allowQuickCapture: boolean }
  assistantOptions: AssistantUsage
  theme: ThemeMode
  appColor: ColorId
  /** Invitations in the sidebar that the person does not want to see again. */
  integrationPlaceholders: { dismissed: IntegrationType[] }
}

/** The one record of the table "appSettings". */
export const APP_SETTINGS_ID = 'appSettings'

function defaultAppSettings(): AppSettings {
  return {
    editorOptions: { wide: false, spellcheck: false, agendaShowCompleted: true },
    calendarOptions: { weekdayStart: weekStartIn(localTimeZone()) },
    dateTimeOptions: defaultDateTimeOptions,
    platformOptions: { windowsTray: true },
    quickCaptureOptions: { allowQuickCapture: true },
    assistantOptions: { usage: 0, lastUsageDate: new Date() },
    theme: ThemeMode.DARK,
    appColor: ColorId.TURQUOISE,
    integrationPlaceholders: { dismissed: [] },
  }
}

/**
 * Settings travel between versions of the application. What this one cannot read gets its default, and what only a later
 * one knows stays in its group.
 */
export function readAppSettings(stored: Record<string, unknown>): AppSettings {
  const defaults = defaultAppSettings()
  const group = <Name extends keyof AppSettings>(name: Name): AppSettings[Name] => {
    const given = stored[name]
    return typeof given === 'object'
      ? ({ ...(defaults[name] as object), ...given } as AppSettings[Name])
      : defaults[name]
  }
  const [calendar, dateTime] = [group('calendarOptions'), group('dateTimeOptions')]
  const assistant = group('assistantOptions')
  return {
    editorOptions: group('editorOptions'),
    calendarOptions: {
      ...calendar,
      weekdayStart: oneOf([0, 1, 2, 3, 4, 5, 6], calendar.weekdayStart),
    },
    dateTimeOptions: {
      ...dateTime,
      timeFormat: oneOf(Object.values(TimeFormat), dateTime.timeFormat),
      dateFormat: oneOf([DateFormat.EU, DateFormat.US], dateTime.dateFormat),
    },
    platformOptions: group('platformOptions'),
    quickCaptureOptions: group('quickCaptureOptions'),
    assistantOptions: { ...assistant, lastUsageDate: new Date(assistant.lastUsageDate) },
    theme: oneOf([ThemeMode.DARK, ThemeMode.LIGHT, ThemeMode.OS], stored.theme),
    appColor: oneOf([ColorId.TURQUOISE, ...Object.values(ColorId)], stored.appColor),
    integrationPlaceholders: group('integrationPlaceholders'),
  }
}

/** The value, or the first choice for an unknown one. */
function oneOf<Choice>(choices: readonly Choice[], value: unknown): Choice {
  return choices.find(choice => choice === value) ?? choices[0]!
}
