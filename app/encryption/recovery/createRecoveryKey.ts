import type { AppServices } from '@/services'
import { ServiceKey } from '@/shared/constants'
import { createRecoveryJSON, validateRecoveryJSON } from './recoveryFile'

/** Makes a recovery key and hands its file to the person. */
export async function createRecoveryKey(services: AppServices): Promise<void> {
  const { serviceRegistry, utils } = services
  const asked = { callerContext: 'AccountSettings createRecoveryKey' }
  const file = await serviceRegistry
    .invoke(ServiceKey.DATABASE, 'database create recovery key', asked)
    .catch(() => null)

  if (!validateRecoveryJSON(file)) utils.showErrorNotification('Error creating recovery keys')
  else if (await createRecoveryJSON(services, file)) utils.showMiscNotification('Recovery keys saved')
  else utils.showErrorNotification('Error saving recovery keys')
}
