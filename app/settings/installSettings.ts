import { watch } from 'vue'
import type { AppServices } from '@/services'
import { ServiceKey } from '@/shared/constants'
import type { Vault } from '@/shared/records'
import { reachVault, useVaultStore } from '@/store'
import { namedModals, windowPlaces } from '@/ui/namedScreens'
import MiscNotification from '@/ui/notifications/MiscNotification.vue'

export function installSettings(services: AppServices): void {
  windowPlaces.vaultSwitcher = () => import('./vaults/WorkspaceSelectorDropdown.vue')
  namedModals.SettingsModal = () => import('./SettingsModal.vue')
  namedModals.ImportModal = () => import('./import/ImportModal.vue')
  namedModals.SupportModal = () => import('./support/SupportModal.vue')
  services.events.on('force-filepath', vault => void offerFolder(services, vault))
}

/**
 * The settings of a vault on this device tell what it means to have no folder, and give it one. Of a cloud vault it is said
 * once, and stays there for as long as it is so.
 */
async function offerFolder(
  { entities, notification, serviceRegistry, utils }: AppServices,
  vault: Vault,
): Promise<void> {
  if (!utils.hasHostBridge) return
  const { id, name, type } = vault
  const isFromCloud = type === 'remote'
  if (isFromCloud) void entities.vault.saveToStore({ id, filepath: null })
  const last = await serviceRegistry.invoke(ServiceKey.DEVICE, 'vault:lastFolder', { id })
  const toast = notification.show({
    component: MiscNotification,
    bind: {
      displayText: `“${name}” has no folder`,
      description: `Its pages are not files on this computer.${last ? ` They were in ${last}` : ''}`,
      action: 'redirect',
      actionText: 'Choose Folder',
      stays: isFromCloud,
      callback: () => void reachVault(id).then(() => utils.navigation.openSettings('overview')),
    },
  })
  const isSo = () => useVaultStore().list.some(known => known.id === id && !known.filepath)
  watch(isSo, () => notification.close(toast), { once: true })
}
