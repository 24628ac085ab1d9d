import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { StorageTrouble } from '@/shared/records'

/** Whether what is done here can be saved in this browser. */
export const useStorageStore = defineStore('storage', () => {
  const trouble = ref<StorageTrouble | null>(null)

  return {
    trouble: computed((): StorageTrouble | null => trouble.value),
    setTrouble: (found: StorageTrouble | null): void => void (trouble.value = found),
  }
})
