import { windowPlaces } from '@/shell/places'

export function installVaultSelector(): void {
  windowPlaces.vaultSwitcher = () => import('./WorkspaceSelectorDropdown.vue')
}
