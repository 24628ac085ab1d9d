/*
 * Tests the news marks of issue records and the text of search queries with made-up data, calling
 * the functions directly and without a connection to Jira.
 */
import { expect, test } from 'vitest'
import type { RemoteJiraIssue } from '@/shared/jira'
import { changesQueryOf, loadingStages, queryOf } from './loadingPasses'
import { toIssueRecord } from './toIssueRecord'

const place = { vaultId: 'vault', integrationId: 'one', site: { id: 'site', url: '' }, project: 'jira_AProject/site/7' }
const rule = { since: Date.UTC(2024, 0, 2), accountId: 'me' }
const user = (accountId: string) => ({ accountId, displayName: accountId })

/**
 * By default the change comes a day after the bound in rule, and the issue is assigned to the
 * account, so it is followed.
 */
function changedBy(author: string, created = '2024-01-03T00:00:00Z', assignee = 'me'): RemoteJiraIssue {
  const fields = { summary: '', created, updated: created, status: { id: '1' }, assignee: user(assignee) }
  return { id: '1', key: 'A-1', fields, changelog: { histories: [{ id: '1', created, author: user(author) }] } }
}

test.each([
  { name: "somebody else's change is news", issue: changedBy('bob'), mark: true },
  { name: "one's own is not", issue: changedBy('me'), mark: false },
  { name: 'nor one before the bound', issue: changedBy('bob', '2024-01-01T00:00:00Z'), mark: false },
  { name: "nor one of a stranger's issue", issue: changedBy('bob', undefined, 'bob'), mark: undefined },
])('$name', ({ issue, mark }) => {
  expect(toIssueRecord(issue, place, undefined, rule).notification).toBe(mark)
})

test('opening an issue neither makes news nor swallows it, and an overlapping run does not repeat it', () => {
  const issue = changedBy('bob')
  // Without a rule the entry is stored unjudged, so the later run can still mark it; the run after
  // that finds the mark and leaves the field out.
  const opened = toIssueRecord(issue, place)
  expect(opened).not.toHaveProperty('notification')
  const run = toIssueRecord(issue, place, opened, rule)
  expect(run.notification).toBe(true)
  expect(toIssueRecord(issue, place, run, rule)).not.toHaveProperty('notification')
})

test("a query has the account's time, and nothing in a key can change it", () => {
  // 'A-1 or x' is no issue key, so the query gets no key clause at all.
  expect(queryOf('A" or \\', loadingStages[0]![0]!, { belowKey: 'A-1 or x' })).toBe(
    'project="A\\" or \\\\" and assignee=currentuser() and statusCategory="To Do" order by key desc',
  )
  // New York is five hours behind UTC in January, so 03:04:59 becomes 22:04 of the day before,
  // without the seconds.
  expect(changesQueryOf('A', Date.UTC(2024, 0, 2, 3, 4, 59), 'America/New_York')).toBe(
    'project="A" and updated>="2024/01/01 22:04" order by key desc',
  )
})
