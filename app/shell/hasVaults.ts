import type { NavigationGuard } from 'vue-router'
import type { AppServices } from '@/services'
import { useVaultStore } from '@/store'

/** Lets screens of a vault open only if there is a vault. Without one, it leads to the first steps. */
export function createHasVaults(services: Pick<AppServices, 'serviceRegistry'>): NavigationGuard {
  return async () => {
    await services.serviceRegistry.waitForEssentialServices()
    const vaults = useVaultStore()
    await vaults.whenListed()
    return vaults.list.length > 0 || '/auth/login'
  }
}
