import { trackerKinds, trackers, type Tracker } from '@/entities/integration/trackers'
import { IntegrationType, type TabType } from '@/shared/constants'
import type { Integration } from '@/shared/records'

export interface AppEntry {
  name: string
  id: Tracker
  tabType: TabType
  authStatus: unknown
}

/** One entry for each kind that is connected, by name. A Jira account without any chosen project shows nothing. */
export function connectedApps(integrations: readonly Integration[]): AppEntry[] {
  return trackerKinds
    .filter(kind => integrations.some(integration => integration.type === kind && isInUse(integration)))
    .map(kind => {
      const first = integrations.find(({ type }) => type === kind)
      return { name: trackers[kind].name, id: kind, tabType: trackers[kind].tabType, authStatus: first?.authStatus }
    })
    .sort((a, b) => (a.name < b.name ? -1 : 1))
}

function isInUse({ type, data }: Integration): boolean {
  const projects = (data?.projects ?? []) as { syncEnabled?: boolean }[]
  return type !== IntegrationType.JIRA || projects.some(project => project.syncEnabled)
}
