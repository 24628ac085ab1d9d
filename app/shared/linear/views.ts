export const GroupByOptions = { PROJECT: 'project', PRIORITY: 'priority', STATUS: 'status', NONE: 'none' } as const
export type GroupByOptions = (typeof GroupByOptions)[keyof typeof GroupByOptions]

export const LinearDisplayProperties = {
  PRIORITY: 'priority',
  STATUS: 'status',
  KEY: 'key',
  LABELS: 'labels',
  UPDATED: 'updatedAt',
  CREATED: 'createdAt',
  PROJECT: 'project',
  CYCLE: 'cycle',
  ASSIGNEE: 'assignee',
  CLIP: 'clip',
} as const
export type LinearDisplayProperties = (typeof LinearDisplayProperties)[keyof typeof LinearDisplayProperties]

export const LinearSortBy = {
  PRIORITY: 'priority',
  KEY: 'key',
  STATUS: 'status',
  UPDATED: 'updated',
  CREATED: 'created',
} as const
export type LinearSortBy = (typeof LinearSortBy)[keyof typeof LinearSortBy]

export const LinearSortDirection = { ASCENDING: 'ascending', DESCENDING: 'descending' } as const
export type LinearSortDirection = (typeof LinearSortDirection)[keyof typeof LinearSortDirection]

/** One condition of a saved list of Linear issues. */
export interface LinearViewFilter {
  /** "none" while the user has yet to choose one. */
  property: string
  operation: string
  /** Record ids, or types of states. Null stands for an issue without a value. */
  value?: (string | null)[] | string | null
}

/** A saved list of issues. */
export interface LinearViewDefinition {
  id: string
  name: string
  default?: boolean
  /** It has never been saved by the person. */
  editing?: boolean
  /** A team's record id; without one, every selected team. */
  teamId?: string
  filters: LinearViewFilter[]
  displayProperties: LinearDisplayProperties[]
  groupBy: GroupByOptions
  sortBy: LinearSortBy
  sortDirection?: LinearSortDirection
}
