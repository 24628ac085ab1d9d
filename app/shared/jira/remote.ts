/* What Jira answers, as far as it is read here. */

export interface JiraUser {
  accountId: string
  displayName: string
  avatarUrls?: Record<string, string | undefined>
  emailAddress?: string
  timeZone?: string
}

export interface JiraSite {
  id: string
  url: string
  /** Ours: the addresses that it had before it was renamed. Pages still lead to them. */
  formerUrls?: string[]
}

export interface JiraProject {
  id: string
  key: string
  name: string
}

export interface JiraPriority {
  id: string
  name: string
  iconUrl?: string
}

export interface JiraTransition {
  id: string
  name: string
  to: { id: string; name: string }
}

export interface JiraHistoryEntry {
  id: string
  created: string
  author?: JiraUser
  /** `from` is an id, where there is one. */
  items?: { field: string; from?: string | null }[]
  /** Ours: whether it was news. Absent while no run has judged it. */
  notification?: boolean
}

export interface JiraComment {
  id: string
  created: string
  author?: JiraUser
  renderedBody?: string
}

export interface JiraAttachment {
  id: string
  filename: string
  mimeType?: string
}

interface JiraIssueLink {
  type: { inward: string; outward: string }
  inwardIssue?: { key: string }
  outwardIssue?: { key: string }
}

export interface JiraSprint {
  name: string
  state?: string
}

/** The fields of an issue that are stored as they come. */
export interface JiraPlainFields {
  summary: string
  created: string
  updated: string
  issuetype?: { name: string; iconUrl?: string }
  labels?: string[]
  issuelinks?: JiraIssueLink[]
  subtasks?: { key: string }[]
  attachment?: JiraAttachment[]
  watches?: { isWatching?: boolean }
  timetracking?: { timeSpent?: string; remainingEstimate?: string }
  customfield_10020?: JiraSprint[] | null
}

export interface RemoteJiraIssue {
  id: string
  key: string
  fields: JiraPlainFields & {
    status: { id: string }
    project?: { id: string }
    assignee?: JiraUser | null
    reporter?: JiraUser | null
    priority?: { id: string } | null
    parent?: { id: string } | null
  }
  renderedFields?: { description?: string | null }
  changelog?: { histories?: JiraHistoryEntry[] }
  transitions?: JiraTransition[]
  /** Ours: whether a new comment is somebody else's. Only where a run has found one on an issue that is followed. */
  commentOnWatchedIssue?: boolean
  /** Ours: when the newest comment was written that a run has read. */
  commentedAt?: string
}

export interface JiraSearchPage {
  issues: RemoteJiraIssue[]
  nextPageToken?: string | null
  /** Roughly; only where it was asked for. */
  total?: number
}

export interface JiraEdit {
  transition?: { id: string }
  update?: { labels: ({ add: string } | { remove: string })[] }
  fields?: { assignee?: { accountId: string } | null; priority?: { id: string } | null; description?: unknown }
}
