import { defineStore } from 'pinia'
import { ref } from 'vue'

/** How far the update of the application is. */
export const useAutoUpdaterStore = defineStore('autoUpdater', () => {
  const updateChecking = ref(false)
  const updateAvailable = ref(false)
  const updateDownloading = ref(false)
  const updateError = ref(false)
  const updateProgress = ref(0)

  const mutations = {
    updateChecking: (isChecking: boolean) => void (updateChecking.value = isChecking),
    updateAvailable: (isAvailable: boolean) => void (updateAvailable.value = isAvailable),
    updateDownloading: (isDownloading: boolean) => void (updateDownloading.value = isDownloading),
    updateError: (hasFailed: boolean) => void (updateError.value = hasFailed),
    updateProgress: (progress: number) => void (updateProgress.value = progress),
  }

  return { updateChecking, updateAvailable, updateDownloading, updateError, updateProgress, mutations }
})
