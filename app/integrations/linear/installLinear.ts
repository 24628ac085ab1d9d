/*
 * Registers Linear's tab, dialogs and smaller parts under the names by which the window finds
 * them. Each is a function around import(), so installing loads none of these views. Unlike Jira's
 * installer it takes no services, as it listens to no events and shows no notifications.
 */
import { TabType } from '@/shared/constants'
import { addEntityComponents } from '@/shell/tabs/ComponentsRepository'
import { namedModals, windowPlaces } from '@/ui/namedScreens'
import { resolveComponent } from '@/ui/shownComponent'

const loadTab = () => import('./tab/LinearAppTab.vue')

/** What the window shows of Linear. */
export function installLinear(): void {
  addEntityComponents(TabType.LINEAR_APP, { tab: () => resolveComponent(loadTab) })
  namedModals.LinearIssueModal = () => import('./view/LinearIssueModal.vue')
  namedModals.LinearTeamPickerModal = () => import('./account/LinearTeamPickerModal.vue')
  windowPlaces.linearAppMenu = () => import('./account/LinearContextMenu.vue')
  windowPlaces.linearIssueIcon = () => import('./icons/LinearIssueIcon.vue')
  windowPlaces.linearClip = () => import('./pills/LinearClip.vue')
  windowPlaces.linearClipPill = () => import('./pills/LinearClipPill.vue')
  windowPlaces.linearEntityLink = () => import('./pills/LinearEntityLink.vue')
}
