import { pick } from 'lodash-es'
import {
  getIssueId,
  getPullRequestId,
  getRepositoryId,
  GithubIntegrationDataType as Type,
  type GithubItem,
  type GithubOrganization,
  type GithubRepository,
  type GithubSchemas,
  type GithubTeam,
  type GithubUser,
} from '@/shared/github'

/**
 * A record before it is put into a vault. Of GitHub's long objects only the fields are kept that are read somewhere,
 * since the window holds them all.
 */
export type Made<Row> = { [Field in keyof Row as Exclude<Field, 'vaultId'>]: Row[Field] }

type SentUser = GithubSchemas['nullable-simple-user']
type Issue = GithubSchemas['issue']
type PullRequest = GithubSchemas['pull-request']

function toUser(user: SentUser | undefined): GithubUser | null {
  return user ? { id: Number(user.id), login: user.login, avatar_url: user.avatar_url } : null
}

function toUsers(users: SentUser[] | null | undefined): GithubUser[] {
  return (users ?? []).flatMap(user => toUser(user) ?? [])
}

function commonFields(entry: Issue | PullRequest, repository: string) {
  return {
    ...pick(
      entry,
      'number',
      'title',
      'state',
      'html_url',
      'comments',
      'created_at',
      'updated_at',
      'closed_at',
      'draft',
    ),
    // The number in `id` is not the same for a pull request and for the issue that it is in lists.
    remoteId: entry.node_id,
    repositoryId: getRepositoryId(repository),
    repository: { name: repository.split('/')[1]!, full_name: repository },
    // Pull requests have this field too, though the description of the API leaves it out.
    body_html: (entry as { body_html?: string | null }).body_html ?? '',
    labels: entry.labels.map(label =>
      typeof label === 'string' ? { name: label } : { name: label.name ?? '', color: label.color },
    ),
    user: toUser(entry.user),
    assignee: toUser(entry.assignee),
    assignees: toUsers(entry.assignees),
  }
}

/** GitHub's lists of issues also have the pull requests, though without their details. */
export function createGithubIssueData(
  entry: Issue,
  repository = entry.repository_url.split('/').slice(-2).join('/'),
): Made<GithubItem> {
  const { number, pull_request: pull, state_reason = null } = entry
  const fields = commonFields(entry, repository)
  return pull
    ? { ...fields, id: getPullRequestId(repository, number), type: Type.PR, merged_at: pull.merged_at }
    : { ...fields, id: getIssueId(repository, number), type: Type.ISSUE, state_reason }
}

export function createGithubPullRequestData(
  pull: PullRequest,
  repository = pull.base.repo.full_name,
): Made<GithubItem> {
  const { ref, repo } = pull.base
  return {
    ...commonFields(pull, repository),
    ...pick(pull, 'merged_at', 'review_comments'),
    id: getPullRequestId(repository, pull.number),
    type: Type.PR,
    requested_reviewers: toUsers(pull.requested_reviewers),
    requested_teams: (pull.requested_teams ?? []).map(({ id, name }) => ({ id, name })),
    head: pick(pull.head, 'ref', 'sha'),
    base: { ref, repo: { full_name: repo.full_name, owner: toUser(repo.owner) } },
  }
}

export function createGithubRepositoryData(repository: GithubSchemas['repository']): Made<GithubRepository> {
  const { name, full_name, html_url, node_id: remoteId } = repository
  const owner = pick(repository.owner, 'login', 'avatar_url')
  return { id: getRepositoryId(full_name), type: Type.REPOSITORY, remoteId, name, full_name, html_url, owner }
}

export function createGithubOrganizationData({
  login,
  avatar_url,
}: GithubSchemas['organization-simple']): Made<GithubOrganization> {
  return { id: `${Type.ORGANIZATION}/${login}`, type: Type.ORGANIZATION, login, avatar_url }
}

export function createGithubTeamData({ id, name, slug, organization }: GithubSchemas['team-full']): Made<GithubTeam> {
  return { id: `${Type.TEAM}/${organization.login}/${slug}`, type: Type.TEAM, teamId: id, name }
}
