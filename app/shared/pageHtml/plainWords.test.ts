import { expect, test } from 'vitest'
import { plainWords, readWords, type NameOf } from './plainWords'

const names: Record<string, string> = { plan: 'The new plan', lunch: 'Lunch', 'github_Issue/o/r/issues/7': '#7 A hole' }
const nameOf: NameOf = (_element, id) => names[id]

test.each([
  { name: 'marks within a word', html: '<p><strong>S</strong>pecific H<sub>2</sub>O</p>', words: 'Specific H2O' },
  { name: 'blocks side by side', html: '<ul><li><p>a</p></li><li><p>b</p></li></ul><p>c<br>d</p>', words: 'a b c d' },
  { name: 'signs that markup needs', html: '<p>a &lt; b &amp;amp; c&#10;d&nbsp;e</p>', words: 'a < b &amp; c d e' },
  {
    name: 'a page under its present title, or the one that it had',
    html: '<inline-document-link id="plan" title="Plan"></inline-document-link>, <inline-document-link id="x" title="A &quot;b&quot;"></inline-document-link>',
    words: 'The new plan, A "b"',
  },
  { name: 'an event', html: 'at <inline-event id="lunch"></inline-event>!', words: 'at Lunch!' },
  { name: 'a forgotten event', html: '<inline-event id="x" name="Tea" day="2024-01-05"></inline-event>', words: 'Tea' },
  {
    name: 'a formula',
    html: 'so <inline-katex-component expression="a&lt;b"></inline-katex-component>.',
    words: 'so a<b.',
  },
  {
    name: 'issues that are known here, and others',
    html:
      '<github-link url="https://github.com/o/r/issues/7" id="github_Issue/o/r/issues/7"></github-link> ' +
      '<github-link url="https://github.com/o/r/pull/8" id="github_PullRequest/o/r/pulls/8"></github-link> ' +
      '<jira-link id="ABC-1" url="https://x.example/browse/ABC-1"></jira-link> ' +
      '<linear-link url="https://linear.app/t/issue/T-1" id="linear_BIssue/o/t/1" title="Do [it]" identifier="T-1"></linear-link>',
    words: '#7 A hole #8 ABC-1 T-1 Do [it]',
  },
  {
    name: 'what nobody reads',
    html: '<style>p { color: red }</style><!-- no -->a<script>if (a < b) c()</script>',
    words: 'a',
  },
])('says $name', ({ html, words }) => {
  expect(plainWords(html, nameOf)).toBe(words)
})

test('knows which of the words are a link', () => {
  const html = 'see <a href="https://a.example/?b&amp;c">the <em>site</em></a>.'
  expect(readWords(html)).toEqual([
    { text: 'see ' },
    { text: 'the ', href: 'https://a.example/?b&c' },
    { text: 'site', href: 'https://a.example/?b&c' },
    { text: '.' },
  ])
})
