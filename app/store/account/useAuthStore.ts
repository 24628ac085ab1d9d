import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { User } from '@/shared/records'
import type { Credentials } from './useUserStore'

/** What the backend answers to a log-in. */
export interface LoginTokens {
  access_token: string
  refresh_token: string
  expires_at: string | number
}

/** Who is signed in. */
export const useAuthStore = defineStore('auth', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The account is not there yet')
  }

  const initialize = (user: User): void => pending(user)
  const inPlaceLogin = (tokens: LoginTokens): Promise<void> => pending(tokens)
  const logout = (): Promise<void> => pending()

  return {
    loggedIn: computed((): boolean => pending()),
    user: computed((): User | null => pending()),
    clientId: computed((): string => pending()),
    credentials: computed((): Credentials | null => pending()),
    initialize,
    inPlaceLogin,
    logout,
  }
})
