import { namedModals } from '@/ui/namedScreens'

export function installShell(): void {
  namedModals.NewSidebarModal = () => import('./layout/NewSidebarModal.vue')
  namedModals.UnsupportedFilesModal = () => import('./importLog/UnsupportedFilesModal.vue')
}
