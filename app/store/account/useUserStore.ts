import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import { RepositoryClient } from '@/bus/database/RepositoryClient'
import { useServices } from '@/services'
import { DatabaseOperation, ServiceKey } from '@/shared/constants'
import type { Credentials, User } from '@/shared/records'
import type { Change } from '../records/changes'

/** The account that is signed in on this device, as the configuration database holds it. */
export const useUserStore = defineStore('user', () => {
  const services = useServices()
  const user = shallowRef<User | null>(null)

  function set(changed: User): void {
    user.value = changed
  }

  /** Reads the account again, which another device may have changed meanwhile. */
  async function checkForUpdate(): Promise<void> {
    const stored = await services.serviceRegistry.invoke(ServiceKey.DATABASE, DatabaseOperation.GET_USER)
    user.value = stored && 'id' in stored ? (stored as User) : null
  }

  /** The database takes the change to the cloud. */
  async function updateRemote(change: Change<User>): Promise<void> {
    if (user.value?.id === change.id) user.value = { ...user.value, ...change }
    await new RepositoryClient<User>(services.workers.database, 'users').save('', change)
  }

  return {
    user: computed((): User | null => user.value),
    credentials: computed((): Credentials | null => user.value?.credentials ?? null),
    indexedDBCreate: set,
    indexedDBUpdate: set,
    indexedDBDelete: (id: string): void => {
      if (user.value?.id === id) user.value = null
    },
    updateRemote,
    checkForUpdate,
  }
})
