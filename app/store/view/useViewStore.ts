import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { View } from '@/shared/records'
import { lookup } from '../records/getters'
import { useVaultTable } from '../records/vaultTable'

/** The saved page lists of the active vault. The built-in ones are here only where a vault stores its own. */
export const useViewStore = defineStore('view', () => {
  const table = useVaultTable<View>('views')

  function byId(id: string): View | null {
    return table.rows.get(id)
  }

  return {
    byId: lookup(byId),
    list: computed((): readonly View[] => table.rows.list),
    isLoaded: table.isLoaded,
    update: table.saveUntilStored,
    delete: table.remove,
    refresh: table.refresh,
    storeAgain: (): Promise<void> => table.storeAgain(),
    clear: table.clear,
    indexedDBUpdate: table.indexedDBUpdate,
    indexedDBDelete: table.indexedDBDelete,
  }
})
