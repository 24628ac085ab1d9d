import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { LocalConflict } from '@/shared/records'
import { useVaultTable } from '../records/vaultTable'

/** Records of the open vault that differ from their files: a person decides which side stays. */
export const useLocalConflictsStore = defineStore('localConflicts', () => {
  const table = useVaultTable<LocalConflict>('_localConflicts')

  return {
    localConflicts: computed((): readonly LocalConflict[] => table.rows.list),
    refresh: table.refresh,
    checkConflicts: table.refresh,
    clear: table.clear,
    indexedDBUpdate: table.indexedDBUpdate,
    indexedDBDelete: table.indexedDBDelete,
    delete: table.remove,
  }
})
