import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { User } from '@/shared/records'
import type { Change } from '../records/changes'

export interface Credentials {
  accessToken?: string
  refreshToken?: string
  /** When the access token expires. */
  expiresAt?: string | number
}

/** The account as the configuration database holds it. */
export const useUserStore = defineStore('user', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The account is not there yet')
  }

  const indexedDBCreate = (user: User): void => pending(user)
  const indexedDBUpdate = (user: User): void => pending(user)
  const indexedDBDelete = (id: string): void => pending(id)
  const updateRemote = (user: Change<User>): Promise<void> => pending(user)
  const checkForUpdate = (): Promise<void> => pending()

  return {
    user: computed((): User | null => pending()),
    credentials: computed((): Credentials | null => pending()),
    indexedDBCreate,
    indexedDBUpdate,
    indexedDBDelete,
    updateRemote,
    checkForUpdate,
  }
})
