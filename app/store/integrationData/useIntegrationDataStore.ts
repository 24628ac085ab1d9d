import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { IntegrationCalendarItem, IntegrationData } from '@/shared/records'
import type { CalendarRange } from '@/shared/dates/ranges'
import type { Change } from '../records/changes'
import { lookup } from '../records/getters'

/** The issues, notifications and other items that the integrations of the active vault pulled. */
export const useIntegrationDataStore = defineStore('integrationData', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The items are not there yet')
  }

  const byId = (id: string): IntegrationData | null => pending(id)
  const byType = (type: string): IntegrationData[] => pending(type)
  const byKey = (key: string): IntegrationData | null => pending(key)
  const byRange = (range: CalendarRange): IntegrationCalendarItem[] => pending(range)

  const update = (item: Change<IntegrationData>): Promise<void> => pending(item)
  const batchUpdate = (items: Change<IntegrationData>[]): Promise<void> => pending(items)
  const refresh = (): Promise<void> => pending()
  const clear = (): void => pending()
  const indexedDBUpdate = (items: unknown): void => pending(items)
  const indexedDBDelete = (ids: string | string[]): void => pending(ids)

  /** Changes of the window's copy alone: nothing is saved. */
  const mutations = {
    update: (item: Change<IntegrationData>): void => pending(item),
  }

  return {
    list: computed((): readonly IntegrationData[] => pending()),
    byId: lookup(byId),
    byType: lookup(byType),
    byKey: lookup(byKey),
    isLoaded: computed((): boolean => pending()),
    byRange: lookup(byRange),
    update,
    batchUpdate,
    refresh,
    clear,
    indexedDBUpdate,
    indexedDBDelete,
    mutations,
  }
})
