import type { AppServices } from '@/services'
import type { Vault } from '@/shared/records'
import { reachVault } from '@/store'
import { namedModals, windowPlaces } from '@/ui/namedScreens'

export function installSettings(services: AppServices): void {
  windowPlaces.vaultSwitcher = () => import('./vaults/WorkspaceSelectorDropdown.vue')
  namedModals.SettingsModal = () => import('./SettingsModal.vue')
  namedModals.ImportModal = () => import('./import/ImportModal.vue')
  namedModals.SupportModal = () => import('./support/SupportModal.vue')
  services.events.on('force-filepath', vault => offerFolder(services, vault))
}

/** The settings of a vault on this device tell what it means to have no folder, and give it one. */
function offerFolder({ utils }: AppServices, { id, name }: Vault): void {
  if (!utils.hasHostBridge) return
  utils.showMiscNotification(`“${name}” has no folder`, {
    action: 'redirect',
    actionText: 'Choose Folder',
    callback: () => void reachVault(id).then(() => utils.navigation.openSettings('overview')),
  })
}
