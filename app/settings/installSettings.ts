import { namedModals, windowPlaces } from '@/ui/namedScreens'

export function installSettings(): void {
  windowPlaces.vaultSwitcher = () => import('./vaults/WorkspaceSelectorDropdown.vue')
  namedModals.SettingsModal = () => import('./SettingsModal.vue')
  namedModals.ImportModal = () => import('./import/ImportModal.vue')
  namedModals.SupportModal = () => import('./support/SupportModal.vue')
}
