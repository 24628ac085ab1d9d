import type { LinearViewFilter } from '@/shared/linear'

/** What can be filtered by, in the order in which it is offered. */
export const filterProperties = new Map([
  ['state', { label: 'Status', singular: 'status', plural: 'statuses' }],
  ['assignee', { label: 'Assignee', singular: 'assignee', plural: 'assignees' }],
  ['priority', { label: 'Priority', singular: 'priority', plural: 'priorities' }],
  ['cycle', { label: 'Cycle', singular: 'cycle', plural: 'cycles' }],
  ['project', { label: 'Project', singular: 'project', plural: 'projects' }],
  ['labels', { label: 'Labels', singular: 'label', plural: 'labels' }],
  ['stateType', { label: 'Status Type', singular: 'status type', plural: 'status types' }],
])

export const stateTypes = ['backlog', 'unstarted', 'started', 'completed', 'canceled']

/** The first of them is that of a new filter. */
export function operationsOf(property: string): string[] {
  return property === 'labels' ? ['includes', 'in', 'nin'] : ['in', 'nin']
}

export function valuesOf({ value }: LinearViewFilter): (string | null)[] {
  return value === undefined ? [] : [value].flat()
}

export function operationLabel(operation: string, valueCount: number): string {
  if (operation === 'includes') return 'include'
  if (operation === 'nin' || operation === 'neq') return 'is not'
  return operation === 'in' && valueCount > 1 ? 'is any of' : 'is'
}

/** The filters that mean the same in every team. */
export function filtersForAnyTeam(filters: LinearViewFilter[]): LinearViewFilter[] {
  return filters.filter(({ property }) => property === 'priority' || property === 'stateType')
}
