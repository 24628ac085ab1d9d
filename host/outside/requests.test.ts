import { expect, test } from 'vitest'
import { jiraAuthorization } from './jiraAttachments'
import { readDomains } from './TrackerList'

const avatar = '/universal_avatar/view/type/issuetype/avatar/10315'

test.each([
  { address: 'https://team.atlassian.net/rest/attachment/content/1?token=a.b-c&size=2', authorization: 'Bearer a.b-c' },
  { address: `https://api.atlassian.com/ex/jira/1${avatar}?token=abc`, authorization: 'Bearer abc' },
  { address: `https://team.atlassian.net${avatar}?token=abc`, authorization: null },
  { address: 'https://team.atlassian.net/rest/attachment/content/1', authorization: null },
  { address: 'http://team.atlassian.net/rest/attachment/content/1?token=abc', authorization: null },
  { address: 'https://atlassian.net.evil.example/attachment/1?token=abc', authorization: null },
  { address: 'https://evil-atlassian.net/attachment/1?token=abc', authorization: null },
])('$address gets $authorization', ({ address, authorization }) => {
  expect(jiraAuthorization(address)).toBe(authorization)
})

test('only rules that mean a whole domain count', () => {
  const list = ['! a comment', '||ads.example^', '||track.example^$third-party', '||cdn.example^$script', '/banner/*']
  const exceptions = ['||mixed.example^', '@@||mixed.example/logo.png']
  expect([...readDomains([...list, ...exceptions].join('\n'))]).toEqual(['ads.example', 'track.example'])
})
