import {
  createId,
  LinearEntityType,
  parseId,
  type LinearIntegrationRecord,
  type LinearViewDefinition,
} from '@/shared/linear'

export function newViewDefinition(teamId?: string): LinearViewDefinition {
  return {
    id: crypto.randomUUID(),
    name: 'New Filter',
    editing: true,
    ...(teamId && { teamId }),
    filters: [{ property: 'stateType', operation: 'nin', value: ['completed', 'canceled'] }],
    displayProperties: ['priority', 'status', 'key', 'labels', 'createdAt', 'assignee', 'project', 'clip'],
    groupBy: 'none',
    sortBy: 'created',
    sortDirection: 'descending',
  }
}

function defaultViewDefinition(): LinearViewDefinition {
  return { ...newViewDefinition(), name: 'My Issues', editing: false, default: true, groupBy: 'priority' }
}

/** The views, first among them that of the person's open issues in these teams. */
export function updateDefaultView(
  { views = [], myself }: LinearIntegrationRecord['data'],
  teams: string[],
): LinearViewDefinition[] {
  const members = teams
    .map(parseId)
    .map(team => createId(LinearEntityType.USER, team.organizationId, myself?.id ?? '', team.id))
  const filters = [
    { property: 'assignee', operation: 'in', value: members },
    { property: 'stateType', operation: 'in', value: ['started', 'unstarted', 'backlog', 'triage'] },
  ]
  const first = views.find(view => view.default) ?? defaultViewDefinition()
  return [{ ...first, filters }, ...views.filter(view => !view.default)]
}
