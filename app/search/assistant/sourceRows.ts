import type { ToolContentItem } from '@/shared/bus/requests/assistant'
import { SearchIndex } from '@/shared/constants'
import { useDocumentStore } from '@/store'
import type { RowKind, SearchRow } from '../rows/SearchRow'

/** The records that the model was given, each with the id that it was not. */
export function sourceRows(items: ToolContentItem[], ids: string[], vaultId: string): SearchRow[] {
  return items.map((item, place) => {
    const id = ids[place] ?? ''
    // A day on which nobody has written has no page, and comes with its day for an id.
    const dailyDoc = useDocumentStore().byId(id)?.dailyDoc ?? (item.type === 'My Day' ? id : null)
    return { id, vaultId, dailyDoc, title: item.title, searchIndexType: assistantResultKind(item), isActiveVault: true }
  })
}

function assistantResultKind({ source, type }: ToolContentItem): RowKind {
  if (source === 'jira') return 'jira_BIssue'
  if (source === 'github') return type === 'pull_request' ? 'github_PullRequest' : 'github_Issue'
  if (source === 'linear') return SearchIndex.INTEGRATION_DATA
  if (type === 'event') return SearchIndex.EVENT
  return type === 'My Day' ? SearchIndex.MY_DAY : SearchIndex.DOCUMENT
}
