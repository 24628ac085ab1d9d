import { isValidDate } from '../dates/dateObjects'
import { toDayKey } from '../dates/days'
import { isGithubMerged } from '../github/itemState'
import { firstText, isIssue, kindOf, type VaultItem } from './VaultItem'

const wordsOfStatus: Record<string, string[]> = {
  todo: ['todo', 'open'],
  'in progress': ['in_progress', 'in progress', 'open'],
  done: ['done', 'closed'],
}

/** The local day "yyyy-MM-dd" of a day or a moment. */
export function toDay(text: unknown): string | undefined {
  if (typeof text !== 'string') return undefined
  if (/^\d{4}-\d{2}-\d{2}$/.test(text)) return text
  const date = new Date(text)
  return isValidDate(date) ? toDayKey(date) : undefined
}

export function dayOf(item: VaultItem, key: string): string | undefined {
  const kind = kindOf(item)
  if (kind === 'github') return toDay(firstText(item, 'closed_at', 'updated_at', 'created_at'))
  if (kind === 'jira') return toDay(firstText(item, 'properties.updated', 'properties.created'))
  if (kind !== 'page' && kind !== 'event') return undefined
  const isPlanned = key === 'start_date' || key === 'end_date'
  return toDay(
    firstText(item, ...(isPlanned ? ['start.date', 'start.dateTime', 'dailyDoc'] : ['updatedAt', 'createdAt'])),
  )
}

/** Every word by which the item's status can be asked for; its own comes first. */
export function statusWordsOf(item: VaultItem): unknown[] {
  switch (kindOf(item)) {
    case 'page':
      return wordsOfStatus[String(item.pageStatus)] ?? []
    case 'github':
      if (isGithubMerged(item)) return ['merged', 'closed', 'done']
      return item.state === 'closed' ? ['closed', 'done'] : [item.state, 'todo']
    case 'jira': {
      const category = firstText(item, 'properties.status.statusCategory')?.toLowerCase()
      const words = category ? (wordsOfStatus[category] ?? wordsOfStatus['in progress']!) : []
      return [firstText(item, 'properties.status.name'), ...words]
    }
    default:
      return [item.status]
  }
}

export function typeOf(item: VaultItem): unknown {
  if (kindOf(item) === 'page') return item.dailyDoc ? 'daily_doc' : 'page'
  if (kindOf(item) === 'event') return 'event'
  if (!isIssue(item)) return item.type
  return item.id.startsWith('github_PullRequest') ? 'pull_request' : 'issue'
}

export function personOf(item: VaultItem, role: 'assignee' | 'creator'): string | undefined {
  if (role === 'assignee') return firstText(item, 'assignee.login', 'properties.assignee.displayName')
  return firstText(item, 'user.login', 'properties.reporter.displayName')
}
