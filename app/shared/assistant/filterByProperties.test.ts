import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { filterByProperties } from './filterByProperties'
import { resolveJiraIssues } from './resolveJiraIssues'
import type { VaultItem } from './VaultItem'

const page = (id: string, fields: object): VaultItem => ({ id, dbTableName: 'documents', ...fields })
const item = (id: string, fields: object): VaultItem => ({ id, dbTableName: 'integrationData', ...fields })
const task = (text: string, day: number, completed: boolean) =>
  `<li data-type="taskItem"><div data-type="taskItemContent" id="${text}" completed="${completed}" start="date:${new Date(2024, 0, day).getTime()}">${text}</div></li>`
const lateTonight = new Date(2024, 0, 15, 23, 30).toISOString()

const items = [
  page('draft', { pageStatus: 'in progress', start: { dateTime: lateTonight } }),
  page('day', { dailyDoc: '2024-01-16' }),
  page('chores', { content: task('rent', 17, false) + task('bins', 17, true) + task('taxes', 30, false) }),
  page('habits', { content: task('stretch', 3, false).replace('start=', 'rrule="RRULE:FREQ=WEEKLY" start=') }),
  item('github_Issue/bug', { state: 'open', assignee: { login: '007james' } }),
  item('github_PullRequest/fix', { state: 'closed', merged_at: lateTonight, user: { login: 'me' } }),
  item('jira_AStatus/review', { status: { name: 'In Review', statusCategory: 'IN_PROGRESS' } }),
  item('jira_AUser/me', { user: { displayName: 'Me' } }),
  item('jira_BIssue/ops', { properties: { assignee: 'jira_AUser/me', status: 'jira_AStatus/review' } }),
]
const myself = { github: { login: 'me' }, jira: { displayName: 'Me' } }

async function filtered(...filters: [key: string, operation: string, value: unknown][]): Promise<VaultItem[]> {
  const resolved = await resolveJiraIssues(items, ids => Promise.resolve(items.filter(({ id }) => ids.includes(id))))
  const byKey = Object.fromEntries(filters.map(([key, operation, value]) => [key, { operation, value }]))
  return filterByProperties(resolved, byKey, myself)
}

beforeEach(() => void vi.useFakeTimers({ now: new Date(2024, 0, 15, 0, 30) }))
afterEach(() => void vi.useRealTimers())

// prettier-ignore
test.each<{ name: string; filters: Parameters<typeof filtered>; names: string[] }>([
  { name: 'today, by the local day', filters: [['start_date', 'eq', 0]], names: ['draft'] },
  { name: 'a day by its key', filters: [['end_date', 'eq', '2024-01-16']], names: ['day'] },
  { name: 'a day on which a task comes again', filters: [['start_date', 'eq', 9]], names: ['habits'] },
  { name: 'from one day to another', filters: [['end_date', 'eq', 2], ['start_date', 'eq', 1]], names: ['day', 'chores', 'habits'] },
  { name: 'a day that is none', filters: [['start_date', 'gte', 'soon']], names: [] },
  { name: 'in progress', filters: [['status', 'eq', 'in_progress']], names: ['draft', 'ops'] },
  { name: 'merged', filters: [['status', 'eq', 'merged']], names: ['fix'] },
  { name: 'not done', filters: [['status', 'neq', 'done']], names: ['draft', 'chores', 'habits', 'bug', 'ops'] },
  { name: 'a login with digits', filters: [['assignee', 'eq', '007james'], ['type', 'eq', 'issue']], names: ['bug'] },
  { name: 'my pull requests', filters: [['creator', 'eq', 'you'], ['type', 'eq', 'pull_request']], names: ['fix'] },
  {
    name: 'my open issues',
    filters: [['assignee', 'eq', 'you'], ['type', 'eq', 'issue'], ['status', 'eq', 'open']],
    names: ['ops'],
  },
  { name: 'an unknown operation', filters: [['type', 'like', 'page']], names: [] },
])('$name', async ({ filters, names }) => {
  expect((await filtered(...filters)).map(({ id }) => id.split('/').at(-1))).toEqual(names)
})

test('my open tasks this week are found inside their pages', async () => {
  const found = await filtered(
    ['assignee', 'eq', 'you'],
    ['status', 'eq', 'open'],
    ['start_date', 'gte', 0],
    ['end_date', 'lte', 6],
  )
  expect(found).toMatchObject([{ id: 'draft' }, { id: 'chores', matchingTasks: [{ text: 'rent' }] }, { id: 'habits' }])
})
