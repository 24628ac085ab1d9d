import { deserializeTaskDateObject, extractDate, isValidDate } from '../dates/dateObjects'
import { toDayKey } from '../dates/days'
import { isGithubMerged } from '../github/itemState'
import type { StoredDateObject } from '../records'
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

/** What is planned for several days has the first under "start_date", and the last under "end_date". */
export function dayOf(item: VaultItem, key: string): string | undefined {
  const kind = kindOf(item)
  if (kind === 'github') return toDay(firstText(item, 'closed_at', 'updated_at', 'created_at'))
  if (kind === 'jira') return toDay(firstText(item, 'properties.updated', 'properties.created'))
  if (kind !== 'page' && kind !== 'event') return undefined
  if (key !== 'start_date' && key !== 'end_date') return toDay(firstText(item, 'updatedAt', 'createdAt'))
  const first = toDay(firstText(item, 'start.date', 'start.dateTime', 'dailyDoc'))
  const end = extractDate(deserializeTaskDateObject(item.end as StoredDateObject | null))
  if (!first || !end || key === 'start_date') return first
  // What ends at midnight does not reach into the next day.
  const last = toDayKey(new Date(end.getTime() - 1))
  return last > first ? last : first
}

/** Every word by which the item's status can be asked for; its own comes first. Events and most pages have none. */
export function statusWordsOf(item: VaultItem): unknown[] {
  switch (kindOf(item)) {
    case 'page': {
      // As in the list of what is overdue, a page with a date is to be done.
      const status = item.pageStatus ?? (item.start && 'todo')
      const isOver = item.archived || item.template
      return isOver && status !== 'done' ? [] : (wordsOfStatus[String(status)] ?? [])
    }
    case 'event':
      return []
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
