import type { GithubRepository } from '@/shared/github'

type Account = GithubRepository['owner']

export interface RepositoryOwner extends Account {
  /** Shown in place of the login. */
  label?: string
  repositories: GithubRepository[]
}

/**
 * Groups repositories: those of the person, those of each organisation, and all others together. The group of the
 * others has an empty login, which no account can have.
 */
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
