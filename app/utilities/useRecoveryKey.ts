import { ref } from 'vue'
import { useServices } from '@/services'

/** For a button that makes a recovery key, one at a time. */
export function useRecoveryKey() {
  const { encryption } = useServices()
  const isCreating = ref(false)

  async function createRecoveryKey(): Promise<void> {
    if (isCreating.value) return
    isCreating.value = true
    await encryption.createRecoveryKey()
    isCreating.value = false
  }

  return { isCreating, createRecoveryKey }
}
