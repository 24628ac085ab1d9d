import { expect, test } from 'vitest'
import { toPublicContent } from './toPublicContent'

test.each([
  {
    name: 'a task keeps its date and no id',
    stored:
      '<ul><li><div data-type="taskItemContent" id="t" completed="true" start="date:1" rrule="RRULE:X">a</div></li></ul>',
    shown: '<ul><li><div data-type="taskItemContent" completed="true" start="date:1" rrule="RRULE:X">a</div></li></ul>',
  },
  {
    name: 'blocks, code and links lose what only the editor needs',
    stored:
      '<h1 data-id="x">a</h1><pre data-info="secret"><code class="language-js hidden">![](b.png)</code></pre>' +
      '<p><a target="_blank" data-reference="x" href="https://a.example/?b&amp;c" title="d">e</a></p>',
    shown:
      '<h1>a</h1><pre><code class="language-js">![](b.png)</code></pre>' +
      '<p><a href="https://a.example/?b&amp;c" title="d">e</a></p>',
  },
  {
    name: 'the columns of a table keep their alignment, and no other style',
    stored:
      '<table><tbody><tr><td style="text-align: right"><p>a</p></td><td style="text-align: right; color: red"><p>b</p></td></tr></tbody></table>',
    shown: '<table><tbody><tr><td style="text-align: right"><p>a</p></td><td><p>b</p></td></tr></tbody></table>',
  },
  {
    name: 'issues are words and links',
    stored:
      '<p><github-link url="https://github.com/o/r/issues/7" id="github_Issue/o/r/issues/7"></github-link> ' +
      '<linear-link id="uuid" title="Fire Bo" identifier="T-1" url="velnor://x"></linear-link></p>' +
      '<jira-issue id="jira_Issue/site/1" key="ABC-1"></jira-issue>',
    shown: '<p><a href="https://github.com/o/r/issues/7">#7</a> <span>T-1</span></p><p>ABC-1</p>',
  },
  {
    name: 'addresses in the vault, on the disk and with a token',
    stored:
      '<img src="https://cloud.example/api/v1/vault/images/i?token=t" alt="a"><img src="file:///home/ann/b.png">' +
      '<p><a href="velnor://page/p">c</a> &lt;img src="https://cloud.example/api/v1/vault/images/i" width="9"&gt;</p>' +
      '<p>[logo]: Private/logo.png</p>',
    shown:
      '<img alt="a"><img><p><a>c</a> <span class="text-picture"><image-component alt="" width="9"></image-component></span></p><p></p>',
  },
  {
    name: 'what is hidden, unknown or broken',
    stored:
      '<!-- a --><script>b</script><p onclick="c" id="d">e <x-new id="f">g</x-new></p><template-picker id="h"></template-picker>' +
      '<vue-document title="Ann\'s > i" id="j"></vue-document><inline-document-link title="k id=l><p>m</p><!-- n',
    shown: '<p>e g</p><inline-document-link></inline-document-link><p>m</p>',
  },
  {
    name: 'signs that would become a tag where another one is left out',
    stored: '<p><<x-new>img src=a onerror=b></p>',
    shown: '<p>&lt;img src=a onerror=b></p>',
  },
])('of a published page, $name', ({ stored, shown }) => {
  expect(toPublicContent(stored).parts.join('')).toBe(shown)
})

test('a page that is made to take long does not', () => {
  for (const piece of ['<a ', '<a "', `<a "' `, '<!-', '<!--', '</a>', '<b>', '![](', '<svg>', '&lt;img ', '[a]: b']) {
    const started = performance.now()
    toPublicContent(piece.repeat(200_000))
    expect(performance.now() - started, piece).toBeLessThan(2000)
  }
})
