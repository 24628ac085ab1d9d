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

/** The groups are the repository and the number. Any host fits; a part of the item's page may follow. */
function addressPattern(word: string): RegExp {
  return new RegExp(`https?://[\\w.:-]+/([\\w-]+/[\\w.-]+)/${word}/(\\d+)(?:[/#?](?:[\\w/#?=&%.-]*[\\w/])?)?`)
}
export const githubIssueUrlPattern = addressPattern('issues')
export const githubPullRequestUrlPattern = addressPattern('pull')

/** The id of the item at an address of that site. */
export function parseGithubUrl(address: string, site: string): string | undefined {
  const issue = githubIssueUrlPattern.exec(address)
  const [matched = '', repository, number] = issue ?? githubPullRequestUrlPattern.exec(address) ?? []
  if (!repository || !number || !URL.canParse(matched)) return undefined
  if (new URL(matched).host.replace(/^www\./, '') !== new URL(site).host) return undefined
  return issue ? getIssueId(repository, number) : getPullRequestId(repository, number)
}

export function isGithubIssueOrPullRequestUrl(text: string): boolean {
  return githubIssueUrlPattern.test(text) || githubPullRequestUrlPattern.test(text)
}
