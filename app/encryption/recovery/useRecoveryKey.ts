import { ref } from 'vue'
import { useServices } from '@/services'
import { createRecoveryKey as create } from './createRecoveryKey'

/** For a button that makes a recovery key, one at a time. */
export function useRecoveryKey() {
  const services = useServices()
  const isCreating = ref(false)

  async function createRecoveryKey(): Promise<void> {
    if (isCreating.value) return
    isCreating.value = true
    await create(services)
    isCreating.value = false
  }

  return { isCreating, createRecoveryKey }
}
