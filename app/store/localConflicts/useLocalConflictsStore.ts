import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { LocalConflict } from '@/shared/records'

/** Records of the active vault that differ from their files: a person decides which side stays. */
export const useLocalConflictsStore = defineStore('localConflicts', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The conflicts are not there yet')
  }

  const refresh = (): Promise<void> => pending()
  const checkConflicts = (): Promise<void> => pending()
  const clear = (): void => pending()
  const indexedDBUpdate = (conflicts: unknown): void => pending(conflicts)
  const indexedDBDelete = (ids: string | string[]): void => pending(ids)
  const deleteConflict = (id: string): Promise<void> => pending(id)

  return {
    localConflicts: computed((): readonly LocalConflict[] => pending()),
    refresh,
    checkConflicts,
    clear,
    indexedDBUpdate,
    indexedDBDelete,
    delete: deleteConflict,
  }
})
