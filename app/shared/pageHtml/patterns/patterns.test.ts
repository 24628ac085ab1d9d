import { expect, test } from 'vitest'
import { collectContentIds, extractLabels, isSafeAddress, referencePatterns, renameLabel } from '.'

test.each([
  { name: 'after a tag, a blank and at the start', html: '#a <p>#b and #c</p>', labels: ['#a', '#b', '#c'] },
  { name: 'once each, in order', html: '<p>#b #a #b</p>', labels: ['#b', '#a'] },
  { name: 'not within words and attributes', html: '<p title="#a">C#d</p>', labels: [] },
  { name: 'of two joined ones only the first', html: '<p>#a#b</p>', labels: ['#a'] },
  {
    name: 'in other scripts, cut at an emoji',
    html: '<p>#日本語 #größe #ok👍</p>',
    labels: ['#日本語', '#größe', '#ok'],
  },
  {
    name: 'not in code of any kind',
    html: '<p>#a <code>#b</code></p><pre><code class="language-c">#include</code></pre><p>```</p><p>#c</p><p>```</p>',
    labels: ['#a'],
  },
  {
    name: 'not in the source of a diagram',
    html: '<mermaid-component expression="a --&gt; b\\nstyle a fill: #f9f"></mermaid-component><p>#a</p>',
    labels: ['#a'],
  },
  {
    name: 'not in the address of a link',
    html: '<p>[a]: #a</p><p>[b]: #b "c"</p><p>[d]: #d is text</p><ul><li><p>[e]: #e</p></li></ul>',
    labels: ['#d', '#e'],
  },
  { name: 'soon in a line full of them', html: `<p>${'#a '.repeat(100_000)}</p>`, labels: ['#a'] },
  { name: 'after a fence that never closes', html: '<p>```</p><p>#a <code>#b</code></p>', labels: ['#a'] },
])('labels are found $name', ({ html, labels }) => {
  expect(extractLabels(html)).toEqual(labels)
})

test.each([
  { place: 'within a sentence', html: 'Met the #a today', left: 'Met the a today' },
  { place: 'before a link', html: 'Ask #a <vue-document title="Ann">', left: 'Ask a <vue-document title="Ann">' },
  { place: 'at the end of a line', html: 'Call Ann #a<br>at #a noon #a', left: 'Call Ann<br>at a noon' },
  { place: 'among others', html: 'Call Ann #b #a #c', left: 'Call Ann #b #c' },
  { place: 'before others alone', html: '#a #b', left: '#b' },
  { place: 'in code, or as the beginning of another', html: '#a/b <code>#a</code>', left: '#a/b <code>#a</code>' },
])('a label that is deleted $place takes no other word and no blank along', ({ html, left }) => {
  expect(renameLabel(`<p>${html}</p><p>Next</p>`, '#a', null)).toBe(`<p>${left}</p><p>Next</p>`)
})

test('references are found by id, whatever the quotes, but not those still to be made', () => {
  const html = `<inline-document-link id='p1'></inline-document-link><vue-document id="p2"></vue-document>
    <inline-document-link id="new"></inline-document-link><inline-document-link id="p1"></inline-document-link>
    <jira-link url="https://a.b/browse/X-1" id="X-1"></jira-link><jira-link id="X-2" url=""></jira-link>
    <github-link url="https://g.h/o/r/issues/1?x" id="no"></github-link>`
  expect(collectContentIds(html, referencePatterns.links)).toEqual(['p1', 'p2'])
  expect(collectContentIds(html, referencePatterns.jiraIssues)).toEqual(['X-1', 'X-2'])
  expect(collectContentIds(html, referencePatterns.githubLinks)).toEqual([])
})

test.each([
  ['https://a.b', true],
  ['notes/a: b.md', true],
  ['a: b.md', false],
  ['#top', true],
  ['java\nscript:alert(1)', false],
  ['\u0001javascript:alert(1)', false],
  ['JAVASCRIPT&colon;alert(1)', true], // a reference that was not decoded is a path
  ['data:text/html,x', false],
  ['vbscript:x', false],
])('%j may stand in a page: %s', (address, isSafe) => {
  expect(isSafeAddress(address)).toBe(isSafe)
})
