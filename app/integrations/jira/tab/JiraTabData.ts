import type { AppServices } from '@/services'
import { enabledProjects } from '@/shared/jira'
import { useVaultSettingsStore } from '@/store'

export type JiraTabData = {
  /** The id of its record. */
  project: string | null
  selectedDisplayProperties: string[]
  displayProperties: string[]
  /** False for the person's own issues alone. */
  displayAll: boolean
  /** Null stands for issues that nobody is assigned to. */
  filterByAssignee: (string | null)[]
  sortBy: string
  orderAscending: boolean
  searchOpen?: boolean
  searchTerm?: string
  /** Which sections are collapsed, by the ids of their statuses' records. */
  collapsed?: Record<string, boolean>
}

/** A new tab has the options of the last one, but no filters. */
export function newTabConfig({ entities }: AppServices): JiraTabData {
  const saved: Partial<JiraTabData> = useVaultSettingsStore().integrationsOptions.jira ?? {}
  const projects = entities.jira.getIntegrations().flatMap(enabledProjects)
  return {
    project: (projects.find(({ id }) => id === saved.project) ?? projects[0])?.id ?? null,
    selectedDisplayProperties: [
      ...(saved.selectedDisplayProperties ?? ['type', 'status', 'key', 'updated', 'assignee']),
    ],
    displayProperties: ['type', 'priority', 'status', 'key', 'labels', 'updated', 'created', 'assignee'],
    displayAll: true,
    filterByAssignee: [],
    sortBy: saved.sortBy ?? 'key',
    orderAscending: saved.orderAscending ?? false,
  }
}
