import type { AppServices } from '@/services'
import { namedModals, windowPlaces } from '@/ui/namedScreens'
import TabContextMenu from './tabs/TabContextMenu.vue'

const UNSAVED_MODAL = 'unsaved'

export function installShell({ modalStack }: AppServices): void {
  window.hostBridge?.on('system:askPath', question => {
    void modalStack.show({ component: () => import('./window/TypedPathModal.vue'), bind: { question } })
  })
  window.hostBridge?.on('cannot-save', () => {
    if (!modalStack.isOpen(UNSAVED_MODAL))
      void modalStack.show({ name: UNSAVED_MODAL, component: () => import('./window/UnsavedModal.vue') })
  })
  namedModals.NewSidebarModal = () => import('./layout/NewSidebarModal.vue')
  namedModals.UnsupportedFilesModal = () => import('./importLog/UnsupportedFilesModal.vue')
  windowPlaces.tabMenu = TabContextMenu
  windowPlaces.taskNotification = () => import('@/entities/task/TaskNotification.vue')
}
