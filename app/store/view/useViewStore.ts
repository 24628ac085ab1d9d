import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { View } from '@/shared/records'
import type { Change } from '../records/changes'
import { lookup } from '../records/getters'

/** The saved page lists of the active vault. */
export const useViewStore = defineStore('view', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The views are not there yet')
  }

  const byId = (id: string): View | null => pending(id)

  const update = (view: Change<View>): Promise<void> => pending(view)
  const deleteView = (id: string): Promise<void> => pending(id)
  const initialize = (): Promise<void> => pending()
  const refresh = (): Promise<void> => pending()
  const clear = (): void => pending()
  const indexedDBUpdate = (views: unknown): void => pending(views)
  const indexedDBDelete = (ids: string | string[]): void => pending(ids)

  return {
    byId: lookup(byId),
    list: computed((): readonly View[] => pending()),
    isLoaded: computed((): boolean => pending()),
    update,
    delete: deleteView,
    initialize,
    refresh,
    clear,
    indexedDBUpdate,
    indexedDBDelete,
  }
})
