/*
 * Checks filtering, sorting and the building of rows on a few small issues. They are listed out of
 * key order, so a sort that did nothing would be noticed.
 */
import { expect, test } from 'vitest'
import type { JiraIssueRecord, JiraStatusRecord } from '@/shared/jira'
import { buildJiraRows, filterIssues, sortIssues, toListedIssue } from './buildJiraRows'

/**
 * The name serves as account id too, which is why the cases below can filter by Bob and pass Ann
 * as the person's own id. Without a name the issue is unassigned.
 */
const listed = (key: string, text: string, status: string, name?: string) =>
  toListedIssue(
    { id: key, key, text, properties: { status } } as JiraIssueRecord,
    name ? { accountId: name, displayName: name } : undefined,
  )
const issues = [
  listed('A-10', 'Pack oxygen', 'open', 'Ann'),
  listed('A-9', 'Fuel', 'open'),
  listed('A-2', 'Land', 'done', 'Bob'),
]

test.each([
  { query: 'ANN -1', keys: ['A-10'] },
  { query: 'unassigned', keys: ['A-9'] },
  { query: '  ', filterByAssignee: [null, 'Bob'], keys: ['A-9', 'A-2'] },
  { query: '', displayAll: false, keys: ['A-10'] },
])('filters to $keys', ({ query, keys, displayAll = true, filterByAssignee = [] }) => {
  expect(filterIssues(issues, query, { displayAll, filterByAssignee }, 'Ann').map(({ issue }) => issue.key)).toEqual(
    keys,
  )
})

test('what was changed last comes first when descending', () => {
  const changed = (key: string, updated: string) => toListedIssue({ key, properties: { updated } } as JiraIssueRecord)
  const dated = [changed('A-1', '2024-01-01'), changed('A-2', '2024-03-01'), changed('A-3', '2024-02-01')]
  expect(sortIssues(dated, 'date', false).map(({ issue }) => issue.key)).toEqual(['A-2', 'A-3', 'A-1'])
})

test('an empty status has no section, and a collapsed one still counts', () => {
  const statuses = ['open', 'doing', 'done'].map(id => ({ id }) as JiraStatusRecord)
  // Sorted by key the issues are A-2, A-9, A-10. The first belongs to the collapsed section, so it
  // has no row but is still among the three that are counted.
  const { rows, listed: counted } = buildJiraRows(sortIssues(issues, 'key', true), statuses, { done: true })
  expect(rows.map(({ key }) => key)).toEqual(['open', 'A-9', 'A-10', 'done'])
  expect(counted).toHaveLength(3)
})
