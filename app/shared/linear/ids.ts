/** The kinds of records that mirror a workspace. Each is the first segment of its records' ids. */
export const LinearEntityType = {
  ISSUE: 'linear_BIssue',
  USER: 'linear_AUser',
  STATE: 'linear_AState',
  PRIORITY: 'linear_APriority',
  PROJECT: 'linear_AProject',
  TEAM: 'linear_ATeam',
  CYCLE: 'linear_ACycle',
  LABEL: 'linear_ALabel',
} as const
export type LinearEntityType = (typeof LinearEntityType)[keyof typeof LinearEntityType]

export interface ParsedId {
  type: string
  organizationId: string
  /** Teams, labels and priorities have none. */
  teamId?: string
  id: string
}

export function createId(type: LinearEntityType, organizationId: string, id: string | number, teamId?: string): string {
  return [type, organizationId, ...(teamId ? [teamId] : []), id].join('/')
}

export function parseId(recordId: string): ParsedId {
  const segments = recordId.split('/')
  const [type = '', organizationId = '', teamId] = segments
  return { type, organizationId, teamId: segments.length === 4 ? teamId : undefined, id: remoteIdOf(recordId) }
}

/** Linear's own id. Given one of those, it stays as it is. */
export function remoteIdOf(recordId: string): string {
  return recordId.slice(recordId.lastIndexOf('/') + 1)
}
