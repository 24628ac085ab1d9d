import { windowPlaces } from '@/ui/namedScreens'

/** The column at the left, with everything that hangs off it. */
export function installSidebar(): void {
  windowPlaces.sidebar = () => import('./Sidebar.vue')
  windowPlaces.sidebarGhost = () => import('./DraggingInfo.vue')
}
