import { windowPlaces } from '@/ui/namedScreens'

/** The menus of pages, views and projects, wherever these are listed. */
export function installPageMenus(): void {
  windowPlaces.pageMenu = () => import('./DocumentContextMenu.vue')
  windowPlaces.pageStatus = () => import('./PageStatusComponent.vue')
  windowPlaces.viewMenu = () => import('./ViewContextMenu.vue')
  windowPlaces.projectMenu = () => import('./ProjectContextMenu.vue')
}
