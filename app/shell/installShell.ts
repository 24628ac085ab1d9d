import type { AppServices } from '@/services'
import { namedModals, windowPlaces } from '@/ui/namedScreens'
import TabContextMenu from './tabs/TabContextMenu.vue'

export function installShell({ modalStack }: AppServices): void {
  window.hostBridge?.on('system:askPath', question => {
    void modalStack.show({ component: () => import('./window/TypedPathModal.vue'), bind: { question } })
  })
  namedModals.NewSidebarModal = () => import('./layout/NewSidebarModal.vue')
  namedModals.UnsavedModal = () => import('./window/UnsavedModal.vue')
  namedModals.UnsupportedFilesModal = () => import('./importLog/UnsupportedFilesModal.vue')
  windowPlaces.tabMenu = TabContextMenu
  windowPlaces.taskNotification = () => import('@/entities/task/TaskNotification.vue')
}
