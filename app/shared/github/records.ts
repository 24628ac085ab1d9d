import type { components } from '@octokit/openapi-types'
import type { Integration, IntegrationData } from '../records'
import type { GithubLoadingState } from './constants'

/** What GitHub answers, by the names of its own description. */
export type GithubSchemas = components['schemas']

export interface GithubUser {
  id: number
  login: string
  avatar_url: string
}

export interface GithubLabel {
  name: string
  /** Six hex digits. */
  color?: string | null
}

export type GithubList = 'organizations' | 'teams' | 'repositories'

export interface GithubAccountIntegration extends Integration {
  data: {
    credentials: string
    /** Of the API of an Enterprise server. */
    baseUrl?: string
    account: GithubUser
    /** The ids of the repositories whose items are kept. */
    repositories: string[]
  }
  loading?: Partial<Record<GithubList, GithubLoadingState>>
}

/** Our own marks on an item. A save merges them field by field. */
export interface VelnorMeta {
  /** It has news that the person has not seen. */
  notification?: boolean
  lastActivitySeenTimestamp?: string
}

/** An issue or a pull request. */
export interface GithubItem extends IntegrationData {
  type: 'github_Issue' | 'github_PullRequest'
  /** GitHub's own, which stays the same when the repository is renamed. Older records have none. */
  remoteId?: string
  repositoryId: string
  repository: { name: string; full_name: string }
  number: number
  title: string
  state: string
  state_reason?: string | null
  html_url: string
  body_html?: string
  labels: GithubLabel[]
  assignee: GithubUser | null
  assignees: GithubUser[]
  /** Null when the account is gone. */
  user: GithubUser | null
  comments: number
  created_at: string
  updated_at: string
  closed_at: string | null
  draft?: boolean
  merged_at?: string | null

  // Of a pull request that has been read in detail.
  requested_reviewers?: GithubUser[]
  requested_teams?: { id: number; name: string }[]
  review_comments?: number
  head?: { ref: string; sha: string }
  base?: { ref: string; repo: { full_name: string; owner: GithubUser | null } }

  timeline?: GithubTimelineEntry[]
  commitChecks?: GithubCheckRun[]
  commitStatuses?: GithubCommitStatus[]
  velnorMeta?: VelnorMeta
}

export type GithubCheckRun = GithubSchemas['check-run']
export type GithubCommitStatus = GithubSchemas['status']

/** Which of the fields are there depends on `event`. */
export interface GithubTimelineEntry {
  event?: string
  user?: GithubUser | null
  actor?: GithubUser | null
  assignee?: GithubUser | null
  author?: { name: string; date: string }
  committer?: { date: string }
  created_at?: string
  submitted_at?: string
  html_url?: string
  body_html?: string
  message?: string
  sha?: string
  state?: string
  label?: GithubLabel
  source?: { issue?: { number: number; html_url: string } }
}

/** How far this device has come with a repository. Items are not synced, so neither is this. */
export interface GithubPagingProgress {
  /** When the first load began. */
  startedAt?: number | null
  /** The page at which it goes on. */
  nextUrl?: string | null
  /** All that had happened until then is stored. */
  syncedAt?: number | null
  /** When the open items were last held against GitHub's. */
  comparedAt?: number | null
}

export interface GithubRepository extends IntegrationData {
  remoteId?: string
  name: string
  full_name: string
  owner: Pick<GithubUser, 'login' | 'avatar_url'>
  html_url?: string
  progress?: GithubPagingProgress
}

export interface GithubOrganization extends IntegrationData {
  login: string
  avatar_url: string
}

export interface GithubTeam extends IntegrationData {
  teamId: number
  name: string
}
