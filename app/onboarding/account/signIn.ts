import type { AppServices } from '@/services'
import type { SessionTokens } from '@/shared/cloud'
import { useAuthStore, useVaultStore } from '@/store'
import { mayDropCloudVaults } from '@/utilities/unsentChanges/mayDropCloudVaults'

/**
 * Signs in where the person is. An account whose session has ended is still on this device with its vaults: they must
 * leave before another one comes, or they would be sent to that.
 */
export async function signIn(
  services: AppServices,
  { accessToken, refreshToken, expiresAt }: SessionTokens,
): Promise<void> {
  const auth = useAuthStore()
  let areVaultsKept = false
  if (auth.user) {
    const { data: user } = await services.cloudService.User.retrieve(accessToken)
    if (!user?.id) throw new Error('The account could not be loaded')
    if (user.id !== auth.user.id) {
      areVaultsKept = user.email === auth.user.email
      const leaving = { act: 'Switch Account', endsSession: true }
      if (!(await (areVaultsKept ? keepVaultsHere(services) : mayDropCloudVaults(services, leaving)))) return
      await auth.forgetAccount()
    }
  }
  await auth.inPlaceLogin({ access_token: accessToken, refresh_token: refreshToken, expires_at: expiresAt })
  if (areVaultsKept) void services.modalStack.show({ component: () => import('./VaultsKeptHereModal.vue') })
}

/**
 * The server has lost the account, as with a backup from before it was made, and its owner has registered again. The
 * vaults are on this device alone by now. They stay as vaults of its own, which can be put into the cloud again.
 */
async function keepVaultsHere({ encryption }: AppServices): Promise<boolean> {
  if (!(await encryption.unlockFirst())) return false
  const vaults = useVaultStore()
  for (const { id, type } of vaults.list) if (type === 'remote') await vaults.update({ id, type: 'local' })
  return true
}
