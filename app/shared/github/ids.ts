import { GithubIntegrationDataType } from './constants'

const { ISSUE, PR, REPOSITORY } = GithubIntegrationDataType

/** A repository is written as its owner, "/" and its name. */
export const getIssueId = (repository: string, number: string | number) => `${ISSUE}/${repository}/issues/${number}`
export const getPullRequestId = (repository: string, number: string | number) => `${PR}/${repository}/pulls/${number}`
export const getRepositoryId = (repository: string) => `${REPOSITORY}/${repository}`

export interface ResolvedId {
  type: GithubIntegrationDataType
  repository: string
  /** The number of an item; of a repository its name again. */
  id: string
}

/** Ids also come from pages, and their pieces become parts of a path. */
export function resolveId(id: string | null | undefined): ResolvedId | null {
  const [, type, repository = '', number] =
    /^(\w+)\/([\w-]+\/(?!\.\.?(?:\/|$))[\w.-]+)(?:\/\w+\/(\d+))?$/.exec(id ?? '') ?? []
  if (type === REPOSITORY) return { type, repository, id: repository }
  return (type === ISSUE || type === PR) && number ? { type, repository, id: number } : null
}

/** Of any record, or its id. */
export function getRepositoryName(itemOrId: string | { id: string }): string {
  return (typeof itemOrId === 'string' ? itemOrId : itemOrId.id).split('/').slice(1, 3).join('/')
}

/** The address of an item. Any host fits; a part of the item's page may follow. Lists and boards show it in a pane. */
export const githubItemUrlPattern =
  /https?:\/\/[\w.:-]+\/(?:[\w-]+\/[\w.-]+\/(?:issues|pull)\/\d+(?:[/#?](?:[\w/#?=&%.:+~@,;-]*[\w/])?)?|[\w/.-]+\?(?:[\w=&%.-]+&)?issue=[\w-]+%7C[\w.-]+%7C\d+(?:&(?:[\w=&%.-]*\w)?)?)/

/** The id of the item at an address of that site, or of any. */
export function parseGithubUrl(address: string, site?: string): string | undefined {
  const [matched = ''] = githubItemUrlPattern.exec(address) ?? []
  if (!URL.canParse(matched)) return undefined
  const { host, pathname, searchParams } = new URL(matched)
  if (site && host.replace(/^www\./, '') !== new URL(site).host) return undefined

  // Whoever copies the address means the item in the pane, not what is behind it.
  const [, owner, name, shown] = /^([\w-]+)\|([\w.-]+)\|(\d+)$/.exec(searchParams.get('issue') ?? '') ?? []
  if (shown) return getIssueId(`${owner}/${name}`, shown)
  const [, repository, kind, number] = /^\/([\w-]+\/[\w.-]+)\/(issues|pull)\/(\d+)/.exec(pathname) ?? []
  if (!repository || !number) return undefined
  return kind === 'issues' ? getIssueId(repository, number) : getPullRequestId(repository, number)
}
