import { isGithubClosed, isGithubMerged, isGithubOpen, type GithubItemState } from '@/shared/github/itemState'
import * as glyphs from '@/ui/icons/github'
import type { Icon } from '@/ui/icons/icon'

export interface StateIcon {
  glyph: Icon
  color: string
}

function colored(glyph: Icon, role: string): StateIcon {
  return { glyph, color: `var(--github-${role}-color)` }
}

export function resolvePullRequestIcon(item: GithubItemState): StateIcon {
  if (isGithubOpen(item) && item.draft) return colored(glyphs.GithubPullRequestDraftIcon, 'pr-draft')
  if (isGithubOpen(item)) return colored(glyphs.GithubPullRequestOpenIcon, 'pr-open')
  if (isGithubClosed(item) && isGithubMerged(item)) return colored(glyphs.GithubPullRequestMergedIcon, 'pr-merged')
  return colored(glyphs.GithubPullRequestClosedIcon, 'pr-rejected')
}

export function resolveIssueIcon(item: GithubItemState): StateIcon {
  if (!isGithubClosed(item)) return colored(glyphs.GithubIssueOpenIcon, 'issue-open')
  if (['not_planned', 'duplicate'].includes(item.state_reason ?? ''))
    return colored(glyphs.GithubIssueClosedRejectedIcon, 'issue-rejected')
  return colored(glyphs.GithubIssueClosedAcceptedIcon, 'issue-accepted')
}
