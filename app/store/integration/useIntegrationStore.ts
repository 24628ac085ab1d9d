import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { ColorId, IntegrationType } from '@/shared/constants'
import type { CalendarEvent, Integration } from '@/shared/records'
import { lookup } from '../records/getters'

/** One calendar of a connected source. */
export interface CalendarEntry {
  id: string
  selected?: boolean
  visible?: boolean
  state?: 'visible' | 'hidden'
  velnorColorId?: ColorId
  color?: string
  [field: string]: unknown
}
export type CalendarRangeKind = 'day' | 'week' | 'month'
export interface Reminder {
  method: 'popup'
  minutes: number
}

/** The accounts and calendar sources connected to the active vault. */
export const useIntegrationStore = defineStore('integration', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The integrations are not there yet')
  }

  const byType = (type: IntegrationType): Integration[] => pending(type)
  const byId = (id: string): Integration | null => pending(id)
  const getCalendarByEvent = (event: Pick<CalendarEvent, 'calendarId' | 'integrationId'>): CalendarEntry | null =>
    pending(event)

  const save = (integration: Integration): Promise<void> => pending(integration)
  const deleteIntegration = (integration: { id: string }): Promise<void> => pending(integration)
  const deleteVaultIntegrations = (vaultId: string): void => pending(vaultId)
  const calendarRangeChange = (range: { date: Date; calendarType: CalendarRangeKind }): Promise<void> => pending(range)
  const updateCalendar = (change: {
    calendar: Partial<CalendarEntry> & { id: string }
    integrationId: string
  }): Promise<void> => pending(change)
  const updateICSDefaultReminders = (change: { id: string; defaultReminders: Reminder[] }): Promise<void> =>
    pending(change)
  const refresh = (): Promise<void> => pending()
  const clear = (): void => pending()
  const indexedDBUpdate = (integrations: unknown): void => pending(integrations)
  const indexedDBDelete = (ids: string | string[]): void => pending(ids)

  return {
    list: computed((): readonly Integration[] => pending()),
    byType: lookup(byType),
    byId: lookup(byId),
    isLoading: computed((): boolean => pending()),
    getCalendarByEvent: lookup(getCalendarByEvent),
    save,
    delete: deleteIntegration,
    deleteVaultIntegrations,
    calendarRangeChange,
    updateCalendar,
    updateICSDefaultReminders,
    refresh,
    clear,
    indexedDBUpdate,
    indexedDBDelete,
  }
})
