import { defineStore } from 'pinia'
import { computed, ref } from 'vue'

/** A few flags that many screens share, and what the window does when it starts. */
export const useRootStore = defineStore('root', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The start of the window is not there yet')
  }
  const cheatsheetOpen = ref(false)
  /** An editor of a page has the keyboard focus. */
  const editorFocused = ref(false)
  /** The person left the editor on purpose: it does not take the focus back by itself. */
  const userForcedBlur = ref(false)
  const bottomBarVisible = ref(true)

  const mutations = {
    openCheatsheet: () => void (cheatsheetOpen.value = true),
    closeCheatsheet: () => void (cheatsheetOpen.value = false),
    editorFocused: (hasFocus: boolean) => void (editorFocused.value = hasFocus),
    userForcedBlur: (wasForced: boolean) => void (userForcedBlur.value = wasForced),
    bottomBarVisible: (isVisible: boolean) => void (bottomBarVisible.value = isVisible),
  }

  /** Runs once when the window starts: connects it to its platform, then opens the last vault. */
  const clientInit = (): Promise<void> => pending()
  /** The starter pages of a new vault. */
  const createOnboarding = (vaultId: string): Promise<void> => pending(vaultId)

  return {
    /** The application's version. */
    latest: computed((): string => window.config.version),
    cheatsheetOpen,
    editorFocused,
    userForcedBlur,
    bottomBarVisible,
    mutations,
    clientInit,
    createOnboarding,
  }
})
