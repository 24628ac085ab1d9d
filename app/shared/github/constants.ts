export const GithubOperation = {
  REQUEST: 'github integration request',
  INITIALIZE: 'github integration initialize',
  FETCH_ISSUE: 'github integration fetch issue',
  FETCH_PR: 'github integration fetch pr',
  FETCH_COMMIT_STATUSES: 'github integration fetch commit statuses',
  FETCH_COMMIT_CHECKS: 'github integration fetch commit checks',
  FETCH_TIMELINE: 'github integration fetch timeline',
  INITIAL_LOAD_REPOSITORY: 'github integration initial load repository',
  PROCESS_REMOTE_CHANGE: 'github integration process remote change',
  POST_COMMENT: 'github integration post comment',
  REMOVE_REPOSITORY: 'github integration remove repository',
  LOAD_TEAMS: 'github integration load teams',
  LOAD_ORGANIZATIONS: 'github integration load organizations',
  LOAD_REPOSITORIES: 'github integration load repositories',
} as const

export const GithubLoadingState = {
  NOT_STARTED: 'not started',
  DONE: 'done',
  IN_PROGRESS: 'loading',
  ERROR: 'error',
} as const
export type GithubLoadingState = (typeof GithubLoadingState)[keyof typeof GithubLoadingState]

/** The kinds of an item's activity that are shown. */
export const GithubTimelineEvent = {
  COMMITED: 'committed',
  COMMENTED: 'commented',
  REVIEWED: 'reviewed',
  ASSIGNED: 'assigned',
  UNASSIGNED: 'unassigned',
  CLOSED: 'closed',
  REOPENED: 'reopened',
  MERGED: 'merged',
  LABELED: 'labeled',
  UNLABELED: 'unlabeled',
  CROSS_REFERENCED: 'cross-referenced',
} as const

export const GithubState = { OPEN: 'open', CLOSED: 'closed' } as const

/** The `type` of a record, and the first piece of its id. */
export const GithubIntegrationDataType = {
  ISSUE: 'github_Issue',
  PR: 'github_PullRequest',
  REPOSITORY: 'github_Repository',
  TEAM: 'github_Team',
  ORGANIZATION: 'github_Organization',
} as const
export type GithubIntegrationDataType = (typeof GithubIntegrationDataType)[keyof typeof GithubIntegrationDataType]

/** The source of writes that are no news to the person. */
export const INITIAL_LOAD = 'initial_load'

export const GITHUB_API_URL = 'https://api.github.com'
export const GITHUB_WEB_URL = 'https://github.com'
/** What follows the address of an Enterprise server in that of its API. */
export const ENTERPRISE_API_PATH = '/api/v3'
