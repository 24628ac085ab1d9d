import type { AppServices } from '@/services'
import { PanelType, TabType, ViewType } from '@/shared/constants'
import type { TabData } from '@/shared/records'
import { usePanelStore } from '@/store'

/** The tabs of these integrations take their defaults from what is registered for their issues. */
const JIRA_ISSUE = 'jira_BIssue'
const GITHUB_PULL_REQUEST = 'github_PullRequest'

interface TabIdentity {
  id: string
  entityId: string
  type: TabType
}

/** The data with which a kind of tab starts. */
export function tabDefaults({ id, entityId, type }: TabIdentity, services: AppServices): TabData {
  const { componentsRepository, entities } = services
  switch (type) {
    case TabType.MY_DAY:
      return {
        date: new Date(),
        panelType: PanelType.MY_DAY,
        panelOpen: usePanelStore().collapsed[PanelType.MY_DAY] === false,
        showsHours: usePanelStore().showsHours,
        taskData: {},
      }
    case TabType.JIRA_APP:
      return componentsRepository.newTabConfig(JIRA_ISSUE, id) ?? {}
    case TabType.GITHUB_APP:
      return componentsRepository.newTabConfig(GITHUB_PULL_REQUEST, id) ?? {}
    case TabType.LINEAR_APP:
      return entities.linear.newTabConfig()
    case TabType.VIEW: {
      const showsAllPages = entities.view.getViewById(entityId)?.type === ViewType.ALL_PAGES
      return {
        collapsed: {},
        filterDefinition: showsAllPages ? [{ property: 'dailyDoc', operation: 'isNotSet' }] : [],
      }
    }
    case TabType.PROJECT:
      return { collapsed: {} }
    default:
      return {}
  }
}
