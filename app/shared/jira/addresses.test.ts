import { expect, test } from 'vitest'
import { jiraIssueUrlPattern } from './addresses'

test.each([
  ['browse/MOON-3?focusedCommentId=501', 'MOON-3'],
  ['issues/MOON-3?jql=project%20%3D%20MOON', 'MOON-3'],
  ['jira/software/c/projects/MOON/issues/MOON-3', 'MOON-3'],
  ['jira/software/projects/MOON/boards/1?selectedIssue=MOON-3&assignee=5', 'MOON-3'],
  ['jira/servicedesk/projects/MOON/queues/custom/10/MOON-3', 'MOON-3'],
  ['projects/MOON/issues/MOON-3?filter=allopenissues', 'MOON-3'],
  ['issues/MOON-3?jql=assignee%20in%20(currentUser())', 'MOON-3'],
  ['jira/software/projects/MOON/boards/1', undefined],
  ['wiki/spaces/MOON/pages/77/ISO-27001', undefined],
])('%s names %s', (path, key) => {
  const match = jiraIssueUrlPattern.exec(`(See https://moon.example/${path}) too`)
  expect(match?.[1]).toBe(key)
  if (key) expect(match?.[0]).toBe(`https://moon.example/${path}`)
})
