import type { NavigationGuard } from 'vue-router'
import type { AppServices } from '@/services'
import { useVaultStore } from '@/store'

/** Screens of a vault open once there can be one; without any, the way leads to the first steps. */
export function createHasVaults(services: Pick<AppServices, 'serviceRegistry'>): NavigationGuard {
  return async () => {
    await services.serviceRegistry.waitForEssentialServices()
    const vaults = useVaultStore()
    await vaults.whenListed()
    return vaults.list.length > 0 || '/auth/login'
  }
}
