import { defaultDateTimeOptions, formatTimeLabel } from '../dates'
import type { Request } from '../bus/requests'
import type { ChangeRecord, Integration } from '../records'
import type { GithubCheckRun, GithubCommitStatus, GithubItem, GithubTimelineEntry } from './records'

export interface GithubRestRequest {
  /** The method, a blank, and a path or an address that an earlier answer gave. */
  url: string
  accessToken: string
  /** Of an Enterprise server's API. */
  baseUrl?: string
  /** False: no stored copy will do. */
  cache?: boolean
  /** The text of a comment. */
  body?: string
}

/** After a failure `data` is null. */
export interface GithubRestAnswer<Data = unknown> {
  data: Data | null
  /** -1 when nothing answered. */
  status: number | null
  headers?: { link?: string }
  /** What is left of the account's hourly limit, from 1 down to 0. */
  shareLeft?: number
  /** GitHub's own time, in milliseconds. */
  date?: number
  message?: string
  /** The rate limit is reached until then. */
  retryAt?: number
}

interface ForAccount {
  config: Integration
}
type InRepository = ForAccount & { repository: string }
type OfItem = InRepository & { number: string }
type OfCommit = InRepository & { commitId: string; entityId?: string }

/** What the GitHub runner answers. */
export interface GithubRequests {
  'github integration initialize': Request<ForAccount, void>
  'github integration initial load repository': Request<ForAccount & { id: string }, void>
  'github integration remove repository': Request<ForAccount & { id: string }, void>
  'github integration load teams': Request<ForAccount, void>
  'github integration load organizations': Request<ForAccount, void>
  'github integration load repositories': Request<ForAccount, void>
  'github integration process remote change': Request<ForAccount & ChangeRecord<GithubItem>, void>

  'github integration fetch issue': Request<OfItem, GithubRestAnswer<GithubItem>>
  'github integration fetch pr': Request<OfItem, GithubRestAnswer<GithubItem>>
  'github integration fetch commit checks': Request<OfCommit, GithubRestAnswer<GithubCheckRun[]>>
  'github integration fetch commit statuses': Request<OfCommit, GithubRestAnswer<GithubCommitStatus[]>>
  'github integration fetch timeline': Request<
    InRepository & { pullRequestId: string; entityId?: string },
    GithubRestAnswer<GithubTimelineEntry[]>
  >
  'github integration post comment': Request<OfItem & { body: string }, GithubRestAnswer>
}

/** A failure in words for the person. */
export function describeGithubFailure({ status, retryAt, message }: GithubRestAnswer): string {
  if (retryAt) {
    const time = formatTimeLabel(new Date(retryAt), { ...defaultDateTimeOptions, showMeridiem: true })
    return `GitHub's rate limit is reached until ${time}.`
  }
  if (status === 401) return 'GitHub has refused the token.'
  if (status === null || status === -1) return message ?? 'GitHub does not answer.'
  return `GitHub answered ${status}${message ? `: ${message}` : '.'}`
}
