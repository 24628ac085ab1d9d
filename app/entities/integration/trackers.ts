import { IntegrationType, TabType } from '@/shared/constants'
import { GithubIcon, JiraIcon, LinearIcon, type Icon } from '@/ui/icons'

export type Tracker = typeof IntegrationType.JIRA | typeof IntegrationType.GITHUB | typeof IntegrationType.LINEAR

/** The issue trackers, in the order in which they are offered. */
export const trackers = {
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
} as const satisfies Record<Tracker, { name: string; logo: Icon; tabType: TabType; settingsTab: string }>

export const trackerKinds = Object.keys(trackers) as Tracker[]

/** The id of an issue begins with its tracker; any other clip is an address. */
export function trackerOf(clip: string): Tracker | undefined {
  return trackerKinds.find(kind => clip.startsWith(`${kind}_`))
}
