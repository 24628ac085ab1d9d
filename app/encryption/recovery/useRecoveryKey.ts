import { ref } from 'vue'
import { useServices } from '@/services'
import { ServiceKey } from '@/shared/constants'
import { createRecoveryJSON, validateRecoveryJSON } from './recoveryFile'

/** Makes a recovery key and hands its file to the person. */
export function useRecoveryKey() {
  const services = useServices()
  const { serviceRegistry, utils } = services
  const isCreating = ref(false)

  async function createRecoveryKey(): Promise<void> {
    if (isCreating.value) return
    isCreating.value = true
    const asked = { callerContext: 'AccountSettings createRecoveryKey' }
    const file = await serviceRegistry
      .invoke(ServiceKey.DATABASE, 'database create recovery key', asked)
      .catch(() => null)
    isCreating.value = false

    if (!validateRecoveryJSON(file)) utils.showErrorNotification('Error creating recovery keys')
    else if (await createRecoveryJSON(services, file)) utils.showMiscNotification('Recovery keys saved')
    else utils.showErrorNotification('Error saving recovery keys')
  }

  return { isCreating, createRecoveryKey }
}
