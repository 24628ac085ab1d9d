import { defineStore } from 'pinia'
import { computed, markRaw, ref, toRef } from 'vue'
import { useServices } from '@/services'
import { runsInBrowser } from '@/shared/platform'
import { isTextLeft, isTextWritten, leaveText } from '@/ui/focus/writing'
import { whenTrue } from '../records/whenTrue'
import { useVaultStore } from '../vault/useVaultStore'
import { createOnboarding } from './createOnboarding'
import { registerDesktopHandlers } from './desktopHandlers'
import {
  registerActivityTracking,
  registerNetworkHandlers,
  registerThemeHandler,
  registerWebHandlers,
} from './deviceHandlers'
import { registerLeaving } from './leaving'
import { hideSplashScreen, registerMobileHandlers } from './mobileHandlers'

export { expectConnection } from './connectIntegration'

/** Thrown when the databases of this device cannot be opened. As a rule the disk is full then. */
export class ClosedStorage extends Error {}

/** A few flags that many screens share, and what the window does when it starts. */
export const useRootStore = defineStore('root', () => {
  const services = useServices()
  const cheatsheetOpen = ref(false)
  const bottomBarVisible = ref(true)

  const mutations = markRaw({
    openCheatsheet: () => void (cheatsheetOpen.value = true),
    closeCheatsheet: () => void (cheatsheetOpen.value = false),
    userForcedBlur: leaveText,
    bottomBarVisible: (isVisible: boolean) => void (bottomBarVisible.value = isVisible),
  })

  /** Runs once when the window starts, and ends with the last vault open, or on the way to a first one. */
  async function clientInit(): Promise<void> {
    registerThemeHandler()
    registerActivityTracking(services)
    registerNetworkHandlers(services)
    registerLeaving(services)
    const { platform } = services.config
    if (platform === 'desktop') registerDesktopHandlers(services)
    if (runsInBrowser(services.config)) registerWebHandlers(services)
    if (platform === 'mobile') registerMobileHandlers(services)

    const opened = openLastVault()
    if (platform === 'mobile') {
      // It would cover the notice that a vault cannot be read yet.
      await Promise.race([opened, whenTrue(toRef(() => useVaultStore().isLate))])
      await hideSplashScreen(services)
    }
    await opened
  }

  async function openLastVault(): Promise<void> {
    const { entities, router } = services
    try {
      await entities.vault.initialize()
      // The address still names the error of an earlier start, after which the window was loaded again.
      if (router.currentRoute.value.query.vaults) await router.replace('/')
    } catch (error) {
      console.error('The vaults could not be opened', error)
      await router.replace(`/error?vaults=${error instanceof ClosedStorage ? 'full' : 'closed'}`)
    }
  }

  return {
    /** The application's version. */
    latest: computed((): string => services.config.version),
    cheatsheetOpen,
    editorFocused: isTextWritten,
    userForcedBlur: isTextLeft,
    bottomBarVisible,
    mutations,
    clientInit,
    createOnboarding: (vaultId: string): Promise<void> => createOnboarding(services, vaultId),
  }
})
