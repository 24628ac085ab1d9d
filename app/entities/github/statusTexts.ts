import { formatDistanceToNow } from 'date-fns'
import { isGithubClosed, isGithubMerged, isGithubOpen, isGithubPullRequest, type GithubItem } from '@/shared/github'

export function getFormattedStatus(item: GithubItem, withTime = false): string {
  return isGithubPullRequest(item)
    ? getFormattedStatusPullRequest(item, withTime)
    : getFormattedStatusIssue(item, withTime)
}

function getFormattedStatusIssue(issue: GithubItem, withTime: boolean): string {
  return isGithubClosed(issue) ? 'Closed' : openText(issue, withTime)
}

function getFormattedStatusPullRequest(pull: GithubItem, withTime: boolean): string {
  if (!isGithubOpen(pull)) return isGithubMerged(pull) ? 'Merged' : 'Closed'
  if (pull.draft) return 'Draft'
  if (pull.requested_reviewers?.length) return 'Review requested'
  return pull.review_comments ? 'In Review' : openText(pull, withTime)
}

function openText({ created_at }: GithubItem, withTime: boolean): string {
  return withTime ? `Opened ${formatDistanceToNow(created_at, { addSuffix: true })}` : 'Open'
}
