import type { AppServices } from '@/services'
import { namedModals, windowPlaces } from '@/ui/namedScreens'
import { registerDocumentTab } from './document/registerDocumentTab'
import { installPageMenus } from './menus/installPageMenus'
import { installSharing } from './sharing/installSharing'
import { installSidebar } from './sidebar/installSidebar'
import { registerListTabs } from './views/registerListTabs'

/** The screens in which pages are found: the sidebar, the lists of views and folders, and the menus of pages. */
export function installPages(services: AppServices): void {
  registerDocumentTab(services)
  installSidebar()
  installPageMenus()
  installSharing(services)
  registerListTabs()
  windowPlaces.pageListGhost = () => import('./lists/PageListGhost.vue')
  windowPlaces.emojiPicker = () => import('./emoji/EmojiDropdown.vue')
  windowPlaces.pageLinks = () => import('./links/LinksDropdown.vue')
  windowPlaces.pagePanel = () => import('./panel/EntityPanel.vue')
  windowPlaces.editorMenus = () => import('@/editor/menu/EditorMenus.vue')
  namedModals.DeleteDocumentModal = () => import('./dialogs/DeleteDocumentModal.vue')
  namedModals.FolderArchiveModal = () => import('./folders/FolderArchiveModal.vue')
  namedModals.FolderDeleteModal = () => import('./folders/FolderDeleteModal.vue')
}
