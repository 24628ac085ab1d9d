import { get } from 'lodash-es'
import type { StoredDateObject } from '../records'

/** A page or an integration's item, as the assistant's filters see it. */
export interface VaultItem {
  id: string
  dbTableName: 'documents' | 'integrationData' | 'events'
  /** Of a page that was kept for the sake of its tasks. */
  matchingTasks?: PageTask[]
  /** False if it was kept for their sake alone. */
  isMeantItself?: boolean
  [field: string]: unknown
}

export interface PageTask {
  text: string
  completed: boolean
  start: StoredDateObject | null
  end?: StoredDateObject | null
  rrule?: string | null
}

/** A task as a page of its own. Without a date it has that of its page. */
export function asPage({ completed, start, end }: PageTask, page: VaultItem): VaultItem {
  return { ...page, pageStatus: completed ? 'done' : 'todo', ...(start && { start, end }) }
}

/** Whom "you" means at the trackers. */
export interface MyselfRecord {
  github?: unknown
  jira?: unknown
}

/** "page", "event", "github", "jira", or the whole type of any other item. */
export function kindOf({ id, dbTableName }: VaultItem): string {
  if (dbTableName === 'documents') return 'page'
  if (dbTableName === 'events') return 'event'
  const type = id.split('/', 1)[0]!
  return /^(github|jira)/.exec(type)?.[1] ?? type
}

/** Integrations also keep users, statuses, repositories and the like. */
export function isIssue({ id }: VaultItem): boolean {
  return /^(github_Issue|github_PullRequest|jira_BIssue|linear_BIssue)\//.test(id)
}

/** The text at the first of the paths, such as "user.login", that has one. */
export function firstText(record: unknown, ...paths: string[]): string | undefined {
  const values = paths.map((path): unknown => get(record, path))
  return values.find((value): value is string => typeof value === 'string' && value !== '')
}
