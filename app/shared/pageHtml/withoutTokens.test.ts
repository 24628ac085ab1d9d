import { expect, test } from 'vitest'
import { withoutTokens } from './withoutTokens'

const vault = '0b3ce1f4-5a3b-4c6d-8e7f-0123456789ab'
const image = `https://cloud.example/api/v1/${vault}/images/i`
const attachment = 'https://cloud.example/proxy/jira/ex/jira/site/rest/api/3/attachment/content/7'
const pictures = 'https://cloud.example/api/v1/pictures'
const jiras = 'https://api.atlassian.com/ex/jira/s/rest/api/3/attachment/content/7'

test.each([
  [`<img src="${image}?token=ours&amp;at=5" alt="a">`, `<img src="${image}?at=5" alt="a">`, ['ours']],
  [`![a](${image}?token=ours) b`, `![a](${image}) b`, ['ours']],
  [`![](${attachment}?token=ours&accessToken=theirs)`, `![](${attachment})`, ['ours']],
  [
    '<img src="https://api.atlassian.com/ex/jira/s/rest/api/3/attachment/content/7?token=theirs">',
    '<img src="https://api.atlassian.com/ex/jira/s/rest/api/3/attachment/content/7">',
    ['theirs'],
  ],
  [
    '<img src="https://cloud.example/api/v1/pictures?url=https%3A%2F%2Fa.example%2Fb.png%3Fc%3Dd%26e%3Df&amp;token=ours">',
    '<img src="https://a.example/b.png?c=d&amp;e=f">',
    ['ours'],
  ],
  [`![](${pictures}?url=${encodeURIComponent(`${jiras}?token=theirs`)}&token=ours)`, `![](${jiras})`, ['ours']],
  [`![](${pictures}?url=https%3A%2F%2Fa.example%2F%29%27&token=ours)`, '![](https://a.example/%29%27)', ['ours']],
  // What is no address of the web stays as it is, and harms nobody.
  [`${pictures}?url=b.png&token=ours`, `${pictures}?url=b.png`, ['ours']],
  [`${pictures}?url=%&token=50%`, `${pictures}?url=%`, ['50%']],
  [`<a href="${pictures}?url=x:%22%3E%3Cimg&amp;token=ours">`, `<a href="${pictures}?url=x:%22%3E%3Cimg">`, ['ours']],
  [`<a href="${pictures}?url=javascript:a&amp;token=ours">`, `<a href="${pictures}?url=javascript:a">`, ['ours']],
  ['![](https://shop.example/api/v1/shoes/images/7?token=theirs)', undefined, []],
  ['![](https://atlassian.net.evil.example/attachment/7?token=theirs)', undefined, []],
])('%s', (text, cleaned = text, tokens: string[] = []) => {
  const found: string[] = []
  expect(withoutTokens(text, token => found.push(token))).toBe(cleaned)
  expect(found).toEqual(tokens)
})
