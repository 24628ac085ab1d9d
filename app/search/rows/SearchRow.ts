import type { SearchHit } from '@/shared/bus/requests/search'
import type { SearchIndex } from '@/shared/constants'

/** The issues among the assistant's sources are named by their own types. */
export type RowKind = SearchIndex | 'github_Issue' | 'github_PullRequest' | 'jira_BIssue'

/** A hit, a page that was opened lately, a command, or a way to search on. */
export interface SearchRow extends Partial<Omit<SearchHit, 'searchIndexType'>> {
  id: string
  vaultId: string
  searchIndexType: RowKind
  title: string
  isActiveVault: boolean
  keybind?: string | string[]
  labels?: string[]
}

export function rowKey({ vaultId, searchIndexType, id }: SearchRow): string {
  return `${vaultId}-${searchIndexType}-${id}`
}

/** "github", "jira" or "linear" for a row of an issue. */
export function trackerOf({ id, searchIndexType }: Pick<SearchRow, 'id' | 'searchIndexType'>) {
  const trackers = ['github', 'jira', 'linear'] as const
  const name = searchIndexType === 'integration-data' ? id : searchIndexType
  return trackers.find(tracker => name.startsWith(tracker))
}
