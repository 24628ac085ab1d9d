import { defineStore } from 'pinia'
import { computed } from 'vue'
import { useServices } from '@/services'
import { DatabaseOperation, ServiceKey } from '@/shared/constants'
import type { Credentials, User } from '@/shared/records'
import { useVaultStore } from '../vault/useVaultStore'
import { useUserStore } from './useUserStore'

/** What the backend answers to a log-in. */
export interface LoginTokens {
  access_token: string
  refresh_token: string
  expires_at: string | number
}

/** Signing in and out. */
export const useAuthStore = defineStore('auth', () => {
  const services = useServices()
  const account = useUserStore()

  async function inPlaceLogin(tokens: LoginTokens): Promise<void> {
    const payload = {
      accessToken: tokens.access_token,
      refreshToken: tokens.refresh_token,
      expiresAt: tokens.expires_at,
    }
    const { serviceRegistry } = services
    const user = await serviceRegistry.invoke(ServiceKey.DATABASE, DatabaseOperation.INITIALIZE_USER, { payload })
    if (!user || !('id' in user)) throw new Error('The account could not be loaded')
    account.indexedDBUpdate(user as User)
  }

  /** The vaults of the cloud leave with the account; those of this device stay. */
  async function logout(): Promise<void> {
    const { user } = account
    if (!user) return
    await useVaultStore().removeSyncedVaults()
    await services.workers.database.delete('', user.id, 'users')
    account.indexedDBDelete(user.id)
  }

  return {
    loggedIn: computed((): boolean => Boolean(account.credentials?.accessToken)),
    user: computed((): User | null => account.user),
    clientId: computed((): string => services.config.clientId),
    credentials: computed((): Credentials | null => account.credentials),
    initialize: (user: User): void => account.indexedDBUpdate(user),
    inPlaceLogin,
    logout,
  }
})
