import { expect, test } from 'vitest'
import { parseGithubUrl, resolveId } from './ids'

test.each([
  ['https://github.com/octo/app.js/issues/7#issuecomment-1', 'github_Issue/octo/app.js/issues/7'],
  ['https://www.github.com/octo/app/pull/7/files', 'github_PullRequest/octo/app/pulls/7'],
  [
    'https://github.com/orgs/octo/projects/1/views/2?pane=issue&itemId=5&issue=octo%7Capp.js%7C7',
    'github_Issue/octo/app.js/issues/7',
  ],
  ['https://github.com/octo/app/issues/3?issue=octo%7Capp%7C7', 'github_Issue/octo/app/issues/7'],
  ['https://github.com.example.org/octo/app/pull/7', undefined],
  ['https://github.com/octo/app/issues/new', undefined],
])('%s names %s', (address, id) => {
  expect(parseGithubUrl(address, 'https://github.com')).toBe(id)
})

test.each([
  ['github_Issue/octo/app/issues/7', { type: 'github_Issue', repository: 'octo/app', id: '7' }],
  ['github_Team/octo/core', null],
  ['github_Issue/octo/../issues/7', null],
  ['github_Issue/octo/app?x=/issues/7', null],
])('the id %s', (id, resolved) => {
  expect(resolveId(id)).toEqual(resolved)
})
