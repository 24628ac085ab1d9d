import { defineStore } from 'pinia'
import { computed } from 'vue'
import { useServices } from '@/services'
import { ViewType } from '@/shared/constants'
import type { View } from '@/shared/records'
import { asList } from '../records/changes'
import { lookup } from '../records/getters'
import { useVaultTable } from '../records/vaultTable'

/** The saved page lists of the active vault. The built-in ones are here only where a vault stores its own. */
export const useViewStore = defineStore('view', () => {
  const { tabs } = useServices()
  const table = useVaultTable<View>('views')

  function byId(id: string): View | null {
    return table.rows.get(id)
  }

  /** A tab of a view that was deleted elsewhere would offer to add pages. The built-in views are there without a record. */
  async function forget(ids: string | readonly string[]): Promise<void> {
    const deleted = asList(ids).filter(id => !Object.values<string>(ViewType).includes(id))
    for (const id of deleted) await tabs.closeTabsByEntityId(id)
    table.indexedDBDelete(ids)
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
    indexedDBDelete: forget,
  }
})
