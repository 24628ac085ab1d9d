import { namedModals, windowPlaces } from '@/ui/namedScreens'
import TabContextMenu from './tabs/TabContextMenu.vue'

export function installShell(): void {
  namedModals.NewSidebarModal = () => import('./layout/NewSidebarModal.vue')
  namedModals.UnsupportedFilesModal = () => import('./importLog/UnsupportedFilesModal.vue')
  windowPlaces.tabMenu = TabContextMenu
  windowPlaces.taskNotification = () => import('@/entities/task/TaskNotification.vue')
}
