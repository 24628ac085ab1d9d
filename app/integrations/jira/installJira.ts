/*
 * Makes Jira's screens known to the window and tells the person when an edit was refused. The
 * screens are registered as functions around import(), so their modules are loaded when something
 * asks for them and not at install. The refusal arrives as an event, and the services are needed
 * here only to hear it and to show the notification.
 */
import type { AppServices } from '@/services'
import { TabType } from '@/shared/constants'
import { JIRA_EDIT_REFUSED, JiraEntityType } from '@/shared/jira'
import { addEntityComponents } from '@/shell/tabs/ComponentsRepository'
import { namedModals, windowPlaces } from '@/ui/namedScreens'
import ErrorNotification from '@/ui/notifications/ErrorNotification.vue'
import { resolveComponent } from '@/ui/shownComponent'
import { newTabConfig } from './tab/JiraTabData'

const loadTab = () => import('./tab/JiraAppTab.vue')
const loadPanel = () => import('./view/JiraSidePanel.vue')

export function installJira({ events, notification }: AppServices): void {
  addEntityComponents(TabType.JIRA_APP, { tab: () => resolveComponent(loadTab) })
  addEntityComponents(JiraEntityType.ISSUE, { panel: () => resolveComponent(loadPanel), newTabConfig })
  namedModals.JiraIssueModal = () => import('./view/JiraIssueModal.vue')
  namedModals.JiraIntegrationSettingsModal = () => import('./account/JiraIntegrationSettingsModal.vue')
  windowPlaces.jiraIssueIcon = () => import('@/entities/jira/IssueType.vue')
  windowPlaces.jiraIssueMenu = () => import('./row/JiraContextMenu.vue')
  windowPlaces.jiraEntityLink = () => import('./pills/JiraEntityLink.vue')
  windowPlaces.jiraClipPill = () => import('./pills/JiraClipPill.vue')
  windowPlaces.jiraClip = () => import('./pills/JiraClip.vue')
  windowPlaces.jiraAppMenu = () => import('./account/JiraAppContextMenu.vue')

  // When isOpen is true the outcome is left open, as in "A-10 may not have changed yet"; otherwise
  // the text says that the edit failed. The reason goes along as the description.
  events.on(JIRA_EDIT_REFUSED, ({ key, reason, isOpen }) => {
    const displayText = isOpen ? `${key} may not have changed yet` : `${key} could not be changed`
    const bind = { displayText, description: reason }
    notification.show({ component: ErrorNotification, bind, subject: key })
  })
}
