export const JiraEntityType = {
  ISSUE: 'jira_BIssue',
  USER: 'jira_AUser',
  MYSELF: 'jira_AMyself',
  STATUS: 'jira_AStatus',
  PRIORITY: 'jira_APriority',
  PROJECT: 'jira_AProject',
} as const
export type JiraEntityType = (typeof JiraEntityType)[keyof typeof JiraEntityType]

/** The id of an issue, status or user in the project of `within`: the id of a project's record, or of one of its items. */
export function createId(within: string, remoteId: string, kind: JiraEntityType = JiraEntityType.ISSUE): string {
  const [, siteId, projectId] = within.split('/')
  return [kind, siteId, projectId, remoteId].join('/')
}

/** Projects, priorities and the own account belong to the site. */
export function createSiteId(siteId: string, remoteId: string, kind: JiraEntityType): string {
  return [kind, siteId, remoteId].join('/')
}

export function loadsIdOf(integrationId: string): string {
  return `jira_ALoads/${integrationId}`
}

/** `projectId` means nothing for a priority or the own account. */
export function parseId(id: string): { type: string; siteId: string; projectId: string; entityId: string } {
  const segments = id.split('/')
  const [type = '', siteId = '', projectId = ''] = segments
  return { type, siteId, projectId, entityId: segments.at(-1)! }
}

/** A key, or the number that Jira takes in its place. */
export function isIssueKey(text: string): boolean {
  return /^(?:[A-Z][A-Z\d_]*-)?\d+$/i.test(text)
}

export function projectKeyOf(issueKey: string): string {
  return issueKey.split('-', 1)[0]!
}
