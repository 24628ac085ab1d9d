import { windowPlaces } from '@/ui/namedScreens'

export function installVaultSelector(): void {
  windowPlaces.vaultSwitcher = () => import('./WorkspaceSelectorDropdown.vue')
}
