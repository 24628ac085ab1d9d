import type { AppServices } from '@/services'
import type { SessionTokens } from '@/shared/cloud'
import { useAuthStore } from '@/store'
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
  if (auth.user) {
    const { data: user } = await services.cloudService.User.retrieve(accessToken)
    if (!user?.id) throw new Error('The account could not be loaded')
    if (user.id !== auth.user.id) {
      if (!(await mayDropCloudVaults(services, 'Switch Account'))) return
      await auth.forgetAccount()
    }
  }
  await auth.inPlaceLogin({ access_token: accessToken, refresh_token: refreshToken, expires_at: expiresAt })
}
