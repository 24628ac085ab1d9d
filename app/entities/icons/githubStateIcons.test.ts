import { expect, test } from 'vitest'
import { resolveIssueIcon, resolvePullRequestIcon } from './githubStateIcons'

test.each([
  { name: 'a draft', item: { state: 'open', draft: true }, role: 'pr-draft' },
  { name: 'merged, read singly', item: { state: 'closed', draft: true, merged: true }, role: 'pr-merged' },
  { name: 'merged, in a list', item: { state: 'closed', merged_at: '2024-01-01' }, role: 'pr-merged' },
  { name: 'merged, among issues', item: { state: 'closed', pull_request: { merged_at: '2024' } }, role: 'pr-merged' },
  { name: 'turned down', item: { state: 'closed', pull_request: { merged_at: null } }, role: 'pr-rejected' },
])('a pull request that is $name', ({ item, role }) => {
  expect(resolvePullRequestIcon(item).color).toContain(role)
})

test('only an issue that is not planned looks turned down', () => {
  expect(resolveIssueIcon({ state: 'closed', state_reason: 'not_planned' }).color).toContain('issue-rejected')
  expect(resolveIssueIcon({ state: 'closed', state_reason: 'reopened' }).color).toContain('issue-accepted')
})
