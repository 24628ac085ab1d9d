/** What tells the kind and the state of an issue or pull request, as GitHub names it. */
export interface GithubItemState {
  id?: unknown
  type?: string
  state?: string
  state_reason?: string | null
  draft?: boolean
  merged?: boolean
  merged_at?: string | null
  /** On a pull request that came in a list of issues. */
  pull_request?: { merged_at?: string | null } | null
}

export function isGithubPullRequest(item: GithubItemState): boolean {
  return item.type === 'github_PullRequest' || Boolean(item.pull_request)
}

export function isGithubIssue(item: GithubItemState): boolean {
  return !isGithubPullRequest(item)
}

export function isGithubOpen(item: GithubItemState): boolean {
  return item.state === 'open'
}

export function isGithubClosed(item: GithubItemState): boolean {
  return item.state === 'closed'
}

/** A single pull request, a list of them and a list of issues each say it in another field. */
export function isGithubMerged(item: GithubItemState): boolean {
  return Boolean(item.merged || item.merged_at || item.pull_request?.merged_at)
}
