import type { AppServices } from '@/services'
import { windowPlaces } from '@/ui/namedScreens'

/** The menus of pages, views and projects, wherever these are listed. */
export function installPageMenus(services: AppServices): void {
  windowPlaces.pageMenu = () => import('./DocumentContextMenu.vue')
  windowPlaces.pageStatus = () => import('./PageStatusComponent.vue')
  services.sidebarMenus = {
    view: () => import('./ViewContextMenu.vue'),
    project: () => import('./ProjectContextMenu.vue'),
  }
}
