import * as set from 'lucide'
import { common, icon, shapes } from './icon'

const look = { grid: 16 }

export const GithubIssueOpenIcon = icon(common(set.CircleDot), look)
export const GithubIssueClosedAcceptedIcon = icon(common(set.CircleCheck), look)
export const GithubIssueClosedRejectedIcon = icon(common(set.CircleSlash2), look)
export const GithubPullRequestOpenIcon = icon(common(set.GitPullRequestArrow), look)
export const GithubPullRequestDraftIcon = icon(common(set.GitPullRequestDraft), look)
export const GithubPullRequestMergedIcon = icon(common(set.GitMerge), look)
export const GithubPullRequestClosedIcon = icon(common(set.GitPullRequestClosed), look)
export const GithubStatusSuccessIcon = icon(common(set.Check), look)
export const GithubStatusFailureIcon = icon(common(set.X), look)
export const GithubStatusNeutralIcon = icon(
  shapes('M8.6 6h6.8A2.6 2.6 0 0 1 18 8.6v6.8a2.6 2.6 0 0 1-2.6 2.6H8.6A2.6 2.6 0 0 1 6 15.4V8.6A2.6 2.6 0 0 1 8.6 6z'),
  look,
)
export const GithubStatusPendingIcon = icon(shapes('M6 12a6 6 0 1 0 12 0a6 6 0 1 0-12 0'), look)
