import { IntegrationType } from '@/shared/constants'
import { APPLE_FULL_ACCESS, IntegrationAuthStatus } from '@/shared/integrations'
import type { Integration } from '@/shared/records'
import { useIntegrationStore } from '@/store'
import type { CalendarEntry } from '@/store/integration/useIntegrationStore'

const types = [IntegrationType.GOOGLE_CALENDAR, IntegrationType.ICS_CALENDAR, IntegrationType.APPLE_CALENDAR]

export function calendarSources(): Integration[] {
  return types.flatMap(type => useIntegrationStore().byType(type))
}

export function isFeed({ type }: Integration): boolean {
  return type === IntegrationType.ICS_CALENDAR
}

export function calendarsOf(source: Integration): CalendarEntry[] {
  return (isFeed(source) ? [source.data?.calendar ?? {}] : (source.data?.calendars ?? [])) as CalendarEntry[]
}

export function isWritable(calendar: CalendarEntry | null): boolean {
  return calendar?.accessRole === 'owner' || calendar?.accessRole === 'writer'
}

type ColorFields = 'velnorColorId' | 'displayColor' | 'backgroundColor' | 'color'
export type ColoredCalendar = Pick<CalendarEntry, ColorFields>

export function sourceColorOf(calendar: ColoredCalendar | null): string | undefined {
  return calendar?.displayColor ?? calendar?.backgroundColor ?? calendar?.color ?? undefined
}

export function sectionName(source: Integration): string {
  const name = isFeed(source) ? calendarsOf(source)[0]?.name : (source.data?.googleAccountEmail ?? source.data?.name)
  return typeof name === 'string' ? name : 'Calendar'
}

/** Google takes and gives nothing more until the account is connected again. */
export function isRefused({ type, authStatus }: Integration): boolean {
  return type === IntegrationType.GOOGLE_CALENDAR && authStatus === IntegrationAuthStatus.UNAUTHORIZED
}

export function lacksAccess({ type, data }: Integration): boolean {
  return type === IntegrationType.APPLE_CALENDAR && data?.access !== APPLE_FULL_ACCESS
}
