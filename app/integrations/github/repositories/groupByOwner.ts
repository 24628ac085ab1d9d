import type { GithubRepository } from '@/shared/github'

type Account = GithubRepository['owner']

export interface RepositoryOwner extends Account {
  /** In place of the login. */
  label?: string
  repositories: GithubRepository[]
}

/** The person's own account, the organisations, and the rest as one. No login can be the empty one of the rest. */
export function groupByOwner(
  repositories: GithubRepository[],
  organizations: Account[],
  myself: Account | null,
): RepositoryOwner[] {
  const ownerOf = ({ login, avatar_url }: Account) => ({
    login,
    avatar_url,
    repositories: repositories.filter(({ owner }) => owner.login === login),
  })
  const own = myself && ownerOf(myself)
  const owners = [...(own?.repositories.length ? [own] : []), ...organizations.map(ownerOf)]
  const others = repositories.filter(({ owner }) => !owners.some(({ login }) => login === owner.login))
  return others.length > 0
    ? [...owners, { login: '', avatar_url: '', label: 'Other Repositories', repositories: others }]
    : owners
}
