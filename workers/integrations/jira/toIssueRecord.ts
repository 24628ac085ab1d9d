/*
 * Turns an issue as Jira sends it into the record that is stored, and decides whether it is news.
 * References to people, statuses and a parent issue become record ids under the project. markNews
 * compares the history with the marks of the stored record, so without a stored record the whole
 * history is judged afresh, and without a rule nothing new is judged.
 */
import {
  createId,
  createSiteId,
  JiraEntityType,
  type JiraHistoryEntry,
  type JiraIssueRecord,
  type JiraSite,
  type RemoteJiraIssue,
} from '@/shared/jira'

export interface IssuePlace {
  vaultId: string
  integrationId: string
  site: JiraSite
  /** The id of the project's record. */
  project: string
}

/** What others changed after this time is news for this account. */
export interface NewsRule {
  /**
   * Milliseconds since 1970, exclusive: an entry of exactly this time is not news.
   */
  since: number
  accountId: string
}

export function toIssueRecord(
  issue: RemoteJiraIssue,
  place: IssuePlace,
  stored?: JiraIssueRecord,
  news?: NewsRule,
): JiraIssueRecord {
  const { vaultId, integrationId, site, project } = place
  const { id, key, fields } = issue
  const inProject = (remoteId: string | undefined, kind: JiraEntityType) =>
    remoteId ? createId(project, remoteId, kind) : null
  const description = issue.renderedFields?.description ?? ''
  const { changelog, notification } = markNews(issue, stored, news)
  const now = new Date().toISOString()

  return {
    id: createId(project, id),
    type: JiraEntityType.ISSUE,
    text: fields.summary,
    key,
    description,
    labels: [],
    url: `${site.url}/browse/${key}`,
    vaultId,
    integrationType: 'jira',
    integrationId,
    ...(notification !== undefined && { notification }),
    ...(stored?.isGone && { isGone: false }),
    createdAt: now,
    updatedAt: now,
    properties: {
      ...fields,
      status: createId(project, fields.status.id, JiraEntityType.STATUS),
      assignee: inProject(fields.assignee?.accountId, JiraEntityType.USER),
      reporter: inProject(fields.reporter?.accountId, JiraEntityType.USER),
      priority: fields.priority ? createSiteId(site.id, fields.priority.id, JiraEntityType.PRIORITY) : null,
      parent: inProject(fields.parent?.id, JiraEntityType.ISSUE),
      project,
      sprints: fields.customfield_10020,
      description,
      changelog,
      commentedAt: issue.commentedAt,
      transitions: issue.transitions ?? [],
    },
  }
}

/** Whether the account wants to hear of changes in this issue. */
export function isFollowed({ fields }: RemoteJiraIssue, accountId: string): boolean {
  const { assignee, reporter, watches } = fields
  return Boolean(watches?.isWatching) || [assignee?.accountId, reporter?.accountId].includes(accountId)
}

/**
 * Marks the entries of the history that are news. Each is judged only once: runs overlap, and news that was dismissed
 * must not come back.
 */
function markNews(issue: RemoteJiraIssue, stored?: JiraIssueRecord, news?: NewsRule) {
  // Entries stored without a verdict map to undefined here, so they count as not yet judged.
  const marks = new Map(stored?.properties.changelog.map(entry => [entry.id, entry.notification]))
  // Undefined means no verdict, for want of a rule or because the issue is not followed. An entry
  // without an author counts as somebody else's.
  const judge = ({ created, author }: JiraHistoryEntry) =>
    news && isFollowed(issue, news.accountId)
      ? Date.parse(created) > news.since && author?.accountId !== news.accountId
      : undefined

  const changelog = (issue.changelog?.histories ?? [])
    .map(entry => ({ ...entry, notification: marks.get(entry.id) ?? judge(entry) }))
    .sort((a, b) => Date.parse(b.created) - Date.parse(a.created))
  const [newest] = changelog
  // Only the newest entry speaks for the issue, and only until it has a stored verdict. If it was
  // marked before, even as false, this stays undefined.
  const changeIsNews = newest && marks.get(newest.id) === undefined ? newest.notification : undefined
  const commentIsNews = issue.commentOnWatchedIssue
  // A comment that is news wins over a change that is not. With neither known the result is
  // undefined, and toIssueRecord leaves the field out.
  return { changelog, notification: commentIsNews || (changeIsNews ?? commentIsNews) }
}
