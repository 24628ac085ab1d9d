import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { useServices } from '@/services'
import { isAccepted } from '@/shared/cloud'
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
  const isLeaving = ref(false)

  async function inPlaceLogin(tokens: LoginTokens): Promise<void> {
    const payload = {
      accessToken: tokens.access_token,
      refreshToken: tokens.refresh_token,
      expiresAt: tokens.expires_at,
    }
    const { cloudService, serviceRegistry } = services
    // Whoever used the browser before may have signed out without a network.
    void cloudService.Auth.forgetPictures()
    const user = await serviceRegistry.invoke(ServiceKey.DATABASE, DatabaseOperation.INITIALIZE_USER, { payload })
    if (!user || !('id' in user)) throw new Error('The account could not be loaded')
    await account.checkForUpdate()
  }

  /** The backend no longer takes the credentials. The vaults stay, with all that is unsent, for the next sign-in. */
  async function endSession(): Promise<void> {
    if (account.user) await account.updateRemote({ id: account.user.id, credentials: null })
  }

  /** The vaults of the cloud leave with the account; those of this device stay. */
  async function forgetAccount(): Promise<void> {
    const { user } = account
    if (!user) return
    await useVaultStore().removeSyncedVaults()
    await services.serviceRegistry.invoke(ServiceKey.DATABASE, DatabaseOperation.LOGOUT)
    account.indexedDBDelete(user.id)
    void services.cloudService.Auth.forgetPictures()
    if (user.credentials?.refreshToken) void services.cloudService.Auth.logout(user.credentials.refreshToken)
  }

  async function logout(): Promise<void> {
    await forgetAccount()
    if (!useVaultStore().active) await services.router.replace('/auth/login')
  }

  /**
   * Answers false when the backend has not deleted the account. When it has, the session is over too; `isLeaving` keeps
   * the window from asking the person to sign in again.
   */
  async function deleteAccount(): Promise<boolean> {
    const { user } = account
    if (!user) return false
    isLeaving.value = true
    try {
      if (!isAccepted(await services.cloudService.User.delete(user.id))) return false
      await Promise.all([services.modalStack.hideAll(), logout()])
      return true
    } finally {
      isLeaving.value = false
    }
  }

  const loggedIn = computed((): boolean => Boolean(account.credentials?.accessToken))

  return {
    loggedIn,
    /** The account is on this device, and has to sign in again. */
    isSessionOver: computed((): boolean => account.user !== null && !loggedIn.value && !isLeaving.value),
    user: computed((): User | null => account.user),
    clientId: computed((): string => services.config.clientId),
    credentials: computed((): Credentials | null => account.credentials),
    initialize: (user: User): void => account.indexedDBUpdate(user),
    inPlaceLogin,
    endSession,
    forgetAccount,
    logout,
    deleteAccount,
  }
})
