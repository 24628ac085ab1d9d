import type { NavigationGuardReturn, RouteLocationNormalized } from 'vue-router'
import type { AppServices } from '@/services'
import { isAccepted } from '@/shared/cloud'
import { DatabaseOperation, ServiceKey } from '@/shared/constants'
import { useAuthStore, useVaultStore } from '@/store'
import { signIn } from './signIn'
import { redeemTicket } from './signInTicket'

/** "/auth/validate" is a step and no page: it takes the tokens from the address and leads on, leaving no history entry. */
export async function validateSignIn(
  services: AppServices,
  { query, path }: RouteLocationNormalized,
  from: RouteLocationNormalized,
): Promise<NavigationGuardReturn> {
  const isArrival = from.matched.length === 0
  if (isArrival) services.router.options.history.replace(path)
  const vaults = useVaultStore()
  await vaults.whenListed()

  try {
    if (redeemTicket(query.ticket)) await takeTokens(services, String(query.refresh_token ?? ''))
    if (useAuthStore().loggedIn && !vaults.active && from.name !== 'auth-index-cloud') {
      await openVaultsOfAccount(services)
      // The first vault opens as soon as it arrives, and the person may have gone on from there.
      const shown = services.router.currentRoute.value
      if (vaults.active && shown !== from && !shown.path.includes('/auth')) return false
      return { path: vaults.active ? '/' : vaults.routeWithoutVault(), replace: true }
    }
  } catch (error) {
    console.error('The sign-in could not be completed', error)
    services.utils.showErrorNotification('Could not sign in. Try again.')
  }
  return isArrival && { path: '/', replace: true }
}

/** The address does not tell when the access token expires; a renewal does. */
async function takeTokens(services: AppServices, refreshToken: string): Promise<void> {
  const response = await services.cloudService.Auth.refresh(refreshToken)
  if (!isAccepted(response) || !response.data) throw new Error(`The tokens were answered with ${response.status}`)
  await signIn(services, response.data)
}

async function openVaultsOfAccount({ entities, serviceRegistry }: AppServices): Promise<void> {
  await serviceRegistry.invoke(ServiceKey.DATABASE, DatabaseOperation.INITIALIZE_SYNC)
  if (await entities.vault.dbHasVaults()) await entities.vault.initialize()
}
