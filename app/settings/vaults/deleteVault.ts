import type { AppServices } from '@/services'
import { ServiceKey } from '@/shared/constants'
import type { Vault } from '@/shared/records'

/** The window leaves the vault first. Where the next one is locked and stays so, nothing is deleted. */
export async function deleteVault(services: AppServices, { id, type }: Vault): Promise<void> {
  const { entities, modalStack, serviceRegistry, tracking, utils } = services
  tracking.trackEventV2('Vault', { action: 'Delete' })

  async function remove(): Promise<void> {
    try {
      await entities.vault.delete(id)
      tracking.trackEvent('vault', { action: 'delete', entity_id: id, type })
    } catch (error) {
      console.error(`Vault ${id} could not be deleted`, error)
      void serviceRegistry.forward(ServiceKey.CRASH_REPORT, 'trackError', error)
      utils.showMiscNotification('The vault could not be deleted')
    }
  }

  await modalStack.hideAll()
  const next = entities.vault.list().find(other => other.id !== id)
  await (next ? entities.vault.select(next, remove) : remove())
}
