import { parseHTML } from 'linkedom'
import { expect, test } from 'vitest'
import { pageSchema, readPageHtml, writePageHtml } from '@/shared/pageHtml'
import { EntityStorage } from './entityIndex/EntityStorage'
import { MarkdownConverter } from './MarkdownConverter'
import { readMarkup } from './readMarkup'

const pageElements = new Set(
  (
    'p h1 h2 h3 h4 h5 h6 blockquote ul ol li hr table tbody tr th td div pre code strong em s u sub sup mark a kbd span ' +
    'img iframe inline-document-link inline-event inline-katex-component block-katex-component mermaid-component ' +
    'image-component github-link jira-link linear-link jira-issue'
  ).split(' '),
)

/** Everything in a page that a browser would run, load or open where it must not. */
function findDangers(html: string): string[] {
  const { document } = parseHTML(`<!DOCTYPE html><html><body>${html}</body></html>`)
  return [...document.body.querySelectorAll('*')].flatMap(element => {
    const name = element.localName
    const dangers = pageElements.has(name) ? [] : [name]
    for (const { name: attribute, value } of element.attributes) {
      const isAddress = ['href', 'src', 'url', 'srcdoc', 'action', 'formaction', 'xlink:href'].includes(attribute)
      const isVideo = !value || value.startsWith('https://www.youtube.com/embed/')
      if (attribute.startsWith('on')) dangers.push(attribute)
      if (name === 'iframe' && attribute === 'src' && !isVideo) dangers.push(value)
      if (isAddress && !/^(?:https?:|mailto:|data:image\/|$|[^:]*$)/i.test(value)) dangers.push(value)
      if (attribute === 'style' && /url|expression|import|position/i.test(value)) dangers.push(value)
    }
    return dangers
  })
}

const hostileHtml = [
  '<script>alert(1)</script><style>@import "x"</style><svg onload=alert(1)><script>1</script></svg>',
  '<img src=x onerror=alert(1)><img src="javascript:alert(1)"><image-component id="1" src="javascript:1" onload="1">',
  '<a href="javascript:alert(1)" onclick="alert(1)">x</a><a href=" java\nscript:alert(1)">x</a><a href="data:text/html,x">x</a>',
  '<iframe src="https://evil.example"></iframe><iframe srcdoc="<script>1</script>"></iframe><object data=x></object>',
  '<div data-youtube-video><iframe src="javascript:alert(1)"></iframe></div>',
  '<div data-youtube-video><iframe src="https://evil.example/https://www.youtube.com/embed/x"></iframe></div>',
  '<math><mtext><table><mglyph><style><img src=x onerror=alert(1)>',
  '<noscript><p title="</noscript><img src=x onerror=alert(1)>"></noscript><form action="x"><input autofocus onfocus=1>',
  '<github-link url="javascript:alert(1)" id="1"></github-link><base href="//evil.example"><meta http-equiv=refresh>',
  '<mark data-color="red; background: url(//evil.example)">x</mark><td style="position:fixed">x</td>',
  '<pre><code class="language-x&quot; onclick=&quot;alert(1)">x</code></pre><p onclick="alert(1)">x</p>',
]

const hostileMarkdown = [
  ...hostileHtml,
  ...hostileHtml.map(html => `- [ ] ${html}\n\n| ${html} |\n|---|\n| ${html} |`),
  '[x](javascript:alert(1)) [x](<java\tscript:alert(1)>) <javascript:alert(1)> [x][y]\n\n[y]: javascript:alert(1)',
  '[x](javascript:alert(1) "preview:velnor/github/issue") ![x](javascript:alert(1)) ![[javascript:alert(1).png]]',
  '![x](a.png" onerror="alert(1)) ![" onerror="alert(1)](a.png) [x](y "\\" onclick=\\"alert(1)")',
  "$'></inline-katex-component><script>alert(1)</script>$ `</code><script>alert(1)</script>`",
  '```x" onclick="alert(1)\n</code></pre><script>alert(1)</script>\n```\n```mermaid\n"><script>1</script>\n```',
  '- [ ] a start:date:0"><script>alert(1)</script> rrule:"><script>:FREQ=DAILY',
  '<inline-event id="x" onclick="alert(1)">x</inline-event> <image-component id="1" src="javascript:1"></image-component>',
  '<table><tbody><tr><td onclick="alert(1)"><p>x</p></td></tr></tbody></table>',
]

test.each(hostileHtml)('reading %s as a page leaves nothing that runs', html => {
  expect(findDangers(writePageHtml(readPageHtml(html, pageSchema(), readMarkup)))).toEqual([])
})

test.each(hostileMarkdown)('reading %s as markdown leaves nothing that runs', markdown => {
  const converter = new MarkdownConverter(new EntityStorage({ os: 'linux' }), () => undefined)
  expect(findDangers(converter.parseMDtoHTML('vault', [{ content: markdown }])[0]!)).toEqual([])
})

test.each(['[', '*a_'])('a data file that is one line full of %s does not hold up the pages behind it', sign => {
  const converter = new MarkdownConverter(new EntityStorage({ os: 'linux' }), () => undefined)
  const content = `first ${sign.repeat(100_000 / sign.length)} last`
  expect(converter.parseMDtoHTML('vault', [{ content }])[0]).toMatch(/first .* last/)
})

test('a text that nobody can read is shown as it is', () => {
  const failures: Error[] = []
  const converter = new MarkdownConverter(new EntityStorage({ os: 'linux' }), error => failures.push(error))
  const [html = ''] = converter.parseMDtoHTML('vault', [
    { content: `<table><tbody>${'<blockquote>'.repeat(20_000)}<script>secret()</script></table>` },
  ])
  expect(findDangers(html)).toEqual([])
  expect(html).toContain('&lt;script&gt;secret()')
  expect(failures[0]?.message).not.toContain('secret')
})

test('a table with very many cells is shown as lines, and keeps all but the one that is changed', () => {
  const converter = new MarkdownConverter(new EntityStorage({ os: 'linux' }), () => undefined)
  const mdContent = `__first__\n\n|a|b|\r\n|-|-|\n${'|1|2|\n'.repeat(30_000)}`
  const [content = ''] = converter.parseMDtoHTML('vault', [{ content: mdContent }])
  expect(content).toContain('<p>|1|2|</p><p>|1|2|</p>')
  const changed = { content: content.replace('|2|', '|3|'), mdContent, storedContent: content }
  expect(converter.parseHTMLtoMD('vault', [changed])).toEqual([mdContent.replace('|2|', '|3|')])
})

test('a file that is quoted too often keeps all its lines but the one that is changed', () => {
  const converter = new MarkdownConverter(new EntityStorage({ os: 'linux' }), () => undefined)
  const mdContent = `first  line\n\n${'> '.repeat(5000)}deep\r\nlast & <b>\n`
  const [shown = ''] = converter.parseMDtoHTML('vault', [{ content: mdContent }])
  const changed = { content: shown.replace('last', 'Last'), mdContent, storedContent: shown }
  expect(converter.parseHTMLtoMD('vault', [changed])).toEqual([mdContent.replace('last', 'Last')])
})

test('thousands of links to addresses elsewhere in the page do not hold up the next save', () => {
  const converter = new MarkdownConverter(new EntityStorage({ os: 'linux' }), () => undefined)
  const names = Array.from({ length: 5000 }, (_, number) => `a${number}`)
  const links = names.map(name => `[${name}]`).join(' ')
  const mdContent = `first\n\n${links}\n\n${names.map(name => `[${name}]: https://example.com/${name}`).join('\n')}`
  const [content = ''] = converter.parseMDtoHTML('vault', [{ content: mdContent }])
  const start = performance.now()
  const changed = { content: content.replace('first', 'First'), mdContent, storedContent: content }
  expect(converter.parseHTMLtoMD('vault', [changed])).toEqual([mdContent.replace('first', 'First')])
  expect(performance.now() - start).toBeLessThan(8000)
})
