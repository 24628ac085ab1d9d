import { IntegrationType, TabType } from '@/shared/constants'
import type { Integration } from '@/shared/records'
import { GithubIcon, JiraIcon, LinearIcon, type Icon } from '@/ui/icons'

/** The issue trackers that stand in the sidebar once they are connected. */
export type AppKind = typeof IntegrationType.JIRA | typeof IntegrationType.GITHUB | typeof IntegrationType.LINEAR

export interface AppEntry {
  name: string
  id: AppKind
  tabType: TabType
  authStatus: unknown
}

export const appKinds: Record<AppKind, { name: string; logo: Icon; tabType: TabType; settingsTab: string }> = {
  [IntegrationType.JIRA]: { name: 'Jira', logo: JiraIcon, tabType: TabType.JIRA_APP, settingsTab: 'jira-integration' },
  [IntegrationType.GITHUB]: {
    name: 'Github',
    logo: GithubIcon,
    tabType: TabType.GITHUB_APP,
    settingsTab: 'github-integration',
  },
  [IntegrationType.LINEAR]: {
    name: 'Linear',
    logo: LinearIcon,
    tabType: TabType.LINEAR_APP,
    settingsTab: 'linear-integration',
  },
}

/** One entry for each kind that is connected, by name. A Jira account without any chosen project shows nothing. */
export function connectedApps(integrations: readonly Integration[]): AppEntry[] {
  const kinds = Object.keys(appKinds) as AppKind[]
  return kinds
    .filter(kind => integrations.some(integration => integration.type === kind && isInUse(integration)))
    .map(kind => {
      const first = integrations.find(({ type }) => type === kind)
      return { name: appKinds[kind].name, id: kind, tabType: appKinds[kind].tabType, authStatus: first?.authStatus }
    })
    .sort((a, b) => (a.name < b.name ? -1 : 1))
}

function isInUse({ type, data }: Integration): boolean {
  const projects = (data?.projects ?? []) as { syncEnabled?: boolean }[]
  return type !== IntegrationType.JIRA || projects.some(project => project.syncEnabled)
}
