import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { StorageTrouble } from '@/shared/records'

/** Whether what is done here can be saved in this browser. */
export const useStorageStore = defineStore('storage', () => {
  const trouble = ref<StorageTrouble | null>(null)

  return {
    trouble: computed((): StorageTrouble | null => trouble.value),
    /** Data of a newer version stay so until the next start. */
    setTrouble(found: StorageTrouble | null): void {
      if (trouble.value !== 'newer') trouble.value = found
    },
  }
})
