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

test.each([
  ['not_planned', 'issue-rejected'],
  ['duplicate', 'issue-rejected'],
  ['reopened', 'issue-accepted'],
])('an issue that was closed as %s has the colour %s', (state_reason, role) => {
  expect(resolveIssueIcon({ state: 'closed', state_reason }).color).toContain(role)
})
