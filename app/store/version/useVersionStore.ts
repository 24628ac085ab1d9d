import { defineStore } from 'pinia'
import { ref } from 'vue'

/** The last version of the application whose news this person has seen. Kept on the device. */
export const useVersionStore = defineStore('version', () => {
  const activeVersion = ref<string | null>(null)

  function seen(version: string): void {
    activeVersion.value = version
  }

  return { activeVersion, seen }
})
