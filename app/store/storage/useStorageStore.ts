import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { StorageTrouble } from '@/shared/records'

/** Whether what is done here can be saved in this browser. */
export const useStorageStore = defineStore('storage', () => {
  const trouble = ref<StorageTrouble | null>(null)
  const areSent = ref(false)

  return {
    trouble: computed((): StorageTrouble | null => trouble.value),
    /** The cloud has what cannot be saved here. */
    areSent: computed((): boolean => areSent.value),
    setSent(are: boolean): void {
      areSent.value = are
    },
    /** Data of a newer version stay so until the next start. */
    setTrouble(found: StorageTrouble | null): void {
      if (trouble.value !== 'newer') trouble.value = found
      if (!found) areSent.value = false
    },
  }
})
