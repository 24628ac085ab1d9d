import { expect, test } from 'vitest'
import { pageSchema, writePageHtml } from '@/shared/pageHtml'
import { readMarkdownLines } from './readMarkdownLines'

const schema = pageSchema()
const { doc, paragraph, inlineEvent } = schema.nodes
const { bold } = schema.marks

/** The HTML of the pasted lines, or null if there is no markdown in them. */
function paste(text: string): string | null {
  const lines = text.split('\n').map(line => paragraph!.create(null, line ? schema.text(line) : null))
  const blocks = readMarkdownLines(lines, schema)
  return blocks && writePageHtml(doc!.create(null, blocks)).replace(/ data-id="[^"]*"|(?<= id=")[^"]*/g, '')
}

const task = (text: string, completed = false) =>
  `<div data-type="taskItemContent" id="" completed="${completed}">${text}</div>`

test.each([
  { text: '# a\n####### b\n#c\n    # d', html: '<h1>a</h1><p>####### b</p><p>#c</p><p>    # d</p>' },
  { text: '---\n* * *\n- \n---- ---', html: '<hr><hr><ul><li><p></p></li></ul><p>---- ---</p>' },
  {
    text: '- a\n  - b\n- c\n\n1. d\n2. e',
    html:
      '<ul><li><p>a</p><ul><li><p>b</p></li></ul></li><li><p>c</p></li></ul>' +
      '<ol><li><p>d</p></li><li><p>e</p></li></ol>',
  },
  {
    text: '- a\n  b\n    c\n- [x] d\n  [ ] e\nf',
    html:
      '<ul><li><p>a</p><ul><li><p>b</p><ul><li><p>c</p></li></ul></li></ul></li>' +
      `<li>${task('d', true)}<ul><li>${task('e')}</li></ul></li></ul><p>f</p>`,
  },
  {
    text: '1. a\nplain\n2. b\n# c\n3. d',
    html: '<ol><li><p>a</p></li></ol><p>plain</p><ol start="2"><li><p>b</p></li></ol><h1>c</h1><ol start="3"><li><p>d</p></li></ol>',
  },
  { text: '[ ] a\n[X] b\n[c] d', html: `${task('a')}${task('b', true)}<p>[c] d</p>` },
  { text: '```js\n- a\n\n# b\n```\nc', html: '<pre><code class="language-js">- a\n\n# b</code></pre><p>c</p>' },
  {
    text: '1. a\n\n   ```c++ title\n   b {\n     c\n   ```\n2. d\n   ~~~\n   ```\n   ~~~\n3. e\n\n1. f',
    html:
      '<ol><li><p>a</p></li></ol><pre data-info="title"><code class="language-cpp">b {\n  c</code></pre><ol start="2"><li><p>d</p></li></ol>' +
      '<pre><code>```</code></pre><ol start="3"><li><p>e</p></li></ol><ol><li><p>f</p></li></ol>',
  },
  {
    text: '$$\na\n\nb\n$$\nc\n$$d$$\n$5',
    html:
      '<block-katex-component expression="a&#10;&#10;b"></block-katex-component><p>c</p>' +
      '<block-katex-component expression="d"></block-katex-component><p>$5</p>',
  },
  {
    text: '> a\nb\n>\n> c\n\n>d',
    html: '<blockquote><p>a</p></blockquote><p>b</p><blockquote><p></p><p>c</p></blockquote><p>&gt;d</p>',
  },
  {
    text: '> a\n>> b\n>>\n> > c\n> d\n-->\n>>e',
    html: '<blockquote><p>a</p><blockquote><p>b</p><p></p><p>c</p></blockquote><p>d</p></blockquote><p>--&gt;</p><p>&gt;&gt;e</p>',
  },
  {
    text: '   1. a\n   b\n  B. c',
    html: '<ol><li><p>a</p></li></ol><p>   b</p><p>  B. c</p>',
  },
  {
    text: '1. a\n\n   - b\n\n2. c\n\n\t- d\n\n\t- e',
    html: '<ol><li><p>a</p><ul><li><p>b</p></li></ul></li></ol><ol start="2"><li><p>c</p><ul><li><p>d</p></li><li><p>e</p></li></ul></li></ol>',
  },
  {
    text: '> - a\n>   - [ ] b\n> ```\n> c\n> ```',
    html: `<blockquote><ul><li><p>a</p><ul><li>${task('b')}</li></ul></li></ul><pre><code>c</code></pre></blockquote>`,
  },
  { text: 'a\n\n    - b\n    - c', html: '<p>a</p><p></p><ul><li><p>b</p></li><li><p>c</p></li></ul>' },
  { text: 'a poem\n\n    its second verse\n\n\tand more', html: null },
  { text: '>>> print(1)\n-> 1\n#tag\na * b * c\n1986. Then\n-\n7.\nTitle\n~~~~~', html: null },
  {
    text: '- 3. a\n- b\n  1. c\n  5. d\n- e\n\n1. f\n1. g\n\n1. h\n2. i',
    html:
      '<ul><li><p>3. a</p></li><li><p>b</p><ul><li><p>1. c</p></li><li><p>5. d</p></li></ul></li><li><p>e</p></li></ul>' +
      '<ol><li><p>f</p></li><li><p>g</p></li></ol><ol><li><p>h</p></li><li><p>i</p></li></ol>',
  },
  { text: '3. a\n12. b\n24. c', html: null },
  { text: '3. a\n\n12. b', html: null },
  { text: '1. a\n1. b\n2. c', html: null },
  {
    text: '* a\n1. b\n   - c\n   2. d',
    html: '<ul><li><p>a</p></li></ul><ol><li><p>b</p><ul><li><p>c</p></li></ul><ol start="2"><li><p>d</p></li></ol></li></ol>',
  },
  {
    text: 'x\n| a | b\\|c |\n|---|--:|\n| 1 | |\n2 | 3 | 4<br>5\ny',
    html:
      '<p>x</p><table><tbody><tr><th><p>a</p></th><th style="text-align: right"><p>b|c</p></th><th><p></p></th></tr>' +
      '<tr><td><p>1</p></td><td style="text-align: right"><p></p></td><td><p></p></td></tr>' +
      '<tr><td><p>2</p></td><td style="text-align: right"><p>3</p></td><td><p>4</p><p>5</p></td></tr></tbody></table><p>y</p>',
  },
  {
    text: 'a | b\n--- | ---\n3. May | c\n12. May | d\n1986. | e',
    html:
      '<table><tbody><tr><th><p>a</p></th><th><p>b</p></th></tr><tr><td><p>3. May</p></td><td><p>c</p></td></tr>' +
      '<tr><td><p>12. May</p></td><td><p>d</p></td></tr><tr><td><p>1986.</p></td><td><p>e</p></td></tr></tbody></table>',
  },
  { text: '```mermaid\na\n```', html: '<mermaid-component expression="a"></mermaid-component>' },
  { text: '```\n  > a\n1986. b\n```', html: '<pre><code>  &gt; a\n1986. b</code></pre>' },
  { text: '- ```sh\n- never closed', html: '<ul><li><p>```sh</p></li><li><p>never closed</p></li></ul>' },
  { text: 'just\ntext', html: null },
])('$text', ({ text, html }) => {
  expect(paste(text)).toBe(html)
})

const full = 'a text for which the program that wrapped it had no more room'

test.each([
  { below: 'here', isWrapped: true },
  { below: '10.', isWrapped: true },
  { below: 'a) b', isWrapped: false },
  { below: '(ii) b', isWrapped: false },
  { below: '( ) b', isWrapped: false },
  { below: 'Owner: b', isWrapped: false },
  { below: 'https://a.example', isWrapped: false },
  { above: `${full}\\`, below: 'b', isWrapped: false },
  { above: full.repeat(2), below: 'b', isWrapped: false },
])('"$below" goes on with the full line above: $isWrapped', ({ above = full, below, isWrapped }) => {
  const item = isWrapped ? `<p>${above} ${below}</p>` : `<p>${above}</p><ul><li><p>${below}</p></li></ul>`
  expect(paste(`- ${above}\n  ${below}`)).toBe(`<ul><li>${item}</li></ul>`)
})

test('a bold line is as long as it was', () => {
  const lines = [
    paragraph!.create(null, [schema.text('- '), schema.text(full, [bold!.create()])]),
    paragraph!.create(null, schema.text('  here')),
  ]
  expect(writePageHtml(doc!.create(null, readMarkdownLines(lines, schema)))).toBe(
    `<ul><li><p><strong>${full}</strong> here</p></li></ul>`,
  )
})

test('a line of thousands of quote signs stays as it was written', () => {
  expect(paste('> '.repeat(20_000))).toBe(null)
})

test.each([
  { name: 'a bold sign', text: '- a', html: '<ul><li><p><strong>a</strong></p></li></ul>' },
  {
    name: 'a blank that does not break',
    text: '2.\u00A0a',
    html: '<ol start="2"><li><p><strong>a</strong></p></li></ol>',
  },
  { name: 'a year', text: '1986.\u00A0a', html: '<p><strong>1986.\u00A0a</strong></p>' },
])('$name means the same as in plain text', ({ text, html }) => {
  const lines = [
    paragraph!.create(null, schema.text('# b')),
    paragraph!.create(null, schema.text(text, [bold!.create()])),
  ]
  expect(writePageHtml(doc!.create(null, readMarkdownLines(lines, schema)!.slice(1)))).toBe(html)
})

test('what is no text stays in its line', () => {
  const line = paragraph!.create(null, [schema.text('- see '), inlineEvent!.create({ id: 'e' })])
  const [list] = readMarkdownLines([line], schema)!
  expect(writePageHtml(doc!.create(null, list))).toBe(
    '<ul><li><p>see <inline-event id="e"></inline-event></p></li></ul>',
  )
})
