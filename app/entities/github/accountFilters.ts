import { escapeRegExp } from 'lodash-es'
import { isGithubOpen, type GithubItem, type GithubUser } from '@/shared/github'

export function isCreatedBy({ user }: GithubItem, account: GithubUser): boolean {
  return user?.id === account.id
}

export function isAssignedTo({ assignee, assignees }: GithubItem, account: GithubUser): boolean {
  return assignee?.id === account.id || assignees.some(({ id }) => id === account.id)
}

/** Whether the account is mentioned in the description, or in the comments that have been loaded. */
export function isMentioned({ body_html, timeline = [] }: GithubItem, { id, login }: GithubUser): boolean {
  const mention = new RegExp(`(?<![\\w/])@${escapeRegExp(login)}(?![\\w/-])`, 'i')
  if (mention.test(body_html ?? '')) return true
  return timeline.some(entry =>
    entry.event === 'mentioned' ? entry.actor?.id === id : mention.test(entry.body_html ?? ''),
  )
}

/** Whether a review by the account, or by one of its teams, is asked for. */
export function isInReview(item: GithubItem, account: GithubUser, teamIds: ReadonlySet<number>): boolean {
  const { requested_reviewers: users = [], requested_teams: teams = [] } = item
  return isGithubOpen(item) && (users.some(({ id }) => id === account.id) || teams.some(({ id }) => teamIds.has(id)))
}
