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
export const GithubStatusPendingIcon = icon(shapes('M6 12a6 6 0 1 0 12 0a6 6 0 1 0-12 0'), look)
