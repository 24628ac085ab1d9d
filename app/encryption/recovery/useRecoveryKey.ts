import { ref } from 'vue'
import { useServices } from '@/services'
import { ServiceKey } from '@/shared/constants'
import ErrorNotification from '@/ui/notifications/ErrorNotification.vue'
import { createRecoveryJSON, validateRecoveryJSON } from './recoveryFile'

/** Makes a recovery key and hands its file to the person. */
export function useRecoveryKey() {
  const services = useServices()
  const { notification, serviceRegistry, utils } = services
  const isCreating = ref(false)
  const showError = (displayText: string) => notification.show({ component: ErrorNotification, bind: { displayText } })

  async function createRecoveryKey(): Promise<void> {
    if (isCreating.value) return
    isCreating.value = true
    const asked = { callerContext: 'AccountSettings createRecoveryKey' }
    const file = await serviceRegistry
      .invoke(ServiceKey.DATABASE, 'database create recovery key', asked)
      .catch(() => null)
    isCreating.value = false

    if (!validateRecoveryJSON(file)) showError('Error creating recovery keys')
    else if (await createRecoveryJSON(services, file)) utils.showMiscNotification('Recovery keys saved')
    else showError('Error saving recovery keys')
  }

  return { isCreating, createRecoveryKey }
}
