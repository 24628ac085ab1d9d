import { tz } from '@date-fns/tz'
import { format } from 'date-fns'
import { isIssueKey, JiraStatusCategory } from '@/shared/jira'

const DAY = 24 * 60 * 60_000

const assigneeClauses = {
  currentUser: 'assignee=currentuser()',
  unassigned: 'assignee=EMPTY',
  assigned: 'assignee != EMPTY AND assignee != currentUser()',
  others: '(assignee!=currentuser() OR assignee=EMPTY)',
}

export interface LoadingPass {
  /** The name under which a first load notes how far this pass has come. */
  name: string
  category: JiraStatusCategory
  assignee: keyof typeof assigneeClauses
  /** Issues that have not changed for longer are left out. */
  days?: number
}

/** Each stage is done for all projects before the next one begins, so that the person's own issues come first. */
export const loadingStages: LoadingPass[][] = [
  [
    { name: 'ownToDo', category: 'TODO', assignee: 'currentUser' },
    { name: 'ownInProgress', category: 'IN_PROGRESS', assignee: 'currentUser' },
    { name: 'ownDone', category: 'DONE', assignee: 'currentUser', days: 14 },
  ],
  [{ name: 'othersInProgress', category: 'IN_PROGRESS', assignee: 'others' }],
  [{ name: 'assignedToDo', category: 'TODO', assignee: 'assigned', days: 30 }],
  [{ name: 'unassignedToDo', category: 'TODO', assignee: 'unassigned', days: 180 }],
  [{ name: 'othersDone', category: 'DONE', assignee: 'others', days: 14 }],
]

interface Bounds {
  belowKey?: string
  /** The time zone of the account, in which Jira reads times. */
  timeZone?: string
}

export function queryOf(projectKey: string, { category, assignee, days }: LoadingPass, bounds: Bounds): string {
  const clauses = [
    `project=${quote(projectKey)}`,
    days && `updated>=${quote(lastUpdateQuery(Date.now() - days * DAY, bounds.timeZone))}`,
    assigneeClauses[assignee],
    `statusCategory=${quote(JiraStatusCategory[category])}`,
    bounds.belowKey && isIssueKey(bounds.belowKey) && `key<${bounds.belowKey}`,
  ]
  return `${clauses.filter(Boolean).join(' and ')} order by key desc`
}

/**
 * Finds all issues that have changed, whatever their status: one that is open here may have been finished meanwhile.
 */
export function changesQueryOf(projectKey: string, since: number, timeZone?: string): string {
  return `project=${quote(projectKey)} and updated>=${quote(lastUpdateQuery(since, timeZone))} order by key desc`
}

export function allIssuesQueryOf(projectKey: string): string {
  return `project=${quote(projectKey)} order by key desc`
}

/**
 * Without a known zone it takes the one that is furthest behind. So the search finds too much, and never too little.
 */
function lastUpdateQuery(time: number, timeZone = 'Etc/GMT+12'): string {
  return format(time, 'yyyy/MM/dd HH:mm', { in: tz(timeZone) })
}

function quote(text: string): string {
  return `"${text.replace(/["\\]/g, '\\$&')}"`
}
