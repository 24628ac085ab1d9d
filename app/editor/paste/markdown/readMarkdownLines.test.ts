import { expect, test } from 'vitest'
import { pageSchema, writePageHtml } from '@/shared/pageHtml'
import { readMarkdownLines } from './readMarkdownLines'

const schema = pageSchema()
const { doc, paragraph, inlineEvent } = schema.nodes

/** The HTML of the pasted lines, or null if there is no markdown in them. */
function paste(text: string): string | null {
  const lines = text.split('\n').map(line => paragraph!.create(null, line ? schema.text(line) : null))
  const blocks = readMarkdownLines(lines, schema)
  return blocks && writePageHtml(doc!.create(null, blocks))
}

const task = (text: string, completed = false) =>
  `<div data-type="taskItemContent" id="" completed="${completed}">${text}</div>`

test.each([
  { text: '# a\n####### b\n#c\n    # d', html: '<h1>a</h1><p>####### b</p><p>#c</p><p>    # d</p>' },
  { text: '##\na\n#\n- b', html: '<h2>a</h2><h1></h1><ul><li><p>b</p></li></ul>' },
  { text: '---\n* * *\n- -', html: '<hr><p>* * *</p><ul><li><p>-</p></li></ul>' },
  {
    text: '- a\n  - b\n- c\n\n1. d\n2) e',
    html:
      '<ul><li><p>a</p><ul><li><p>b</p></li></ul></li><li><p>c</p></li></ul>' +
      '<ol><li><p>d</p></li><li><p>e</p></li></ol>',
  },
  { text: '- a\n  goes on\n- [x] b\nc', html: `<ul><li><p>a goes on</p></li><li>${task('b', true)}</li></ul><p>c</p>` },
  {
    text: '1. a\nplain\n2. b\n# c\n3. d',
    html: '<ol><li><p>a</p></li></ol><p>plain</p><ol start="2"><li><p>b</p></li></ol><h1>c</h1><ol start="3"><li><p>d</p></li></ol>',
  },
  { text: '[ ] a\n[X] b\n[c] d', html: `${task('a')}${task('b', true)}<p>[c] d</p>` },
  { text: '```js\n- a\n\n# b\n```\nc', html: '<pre><code class="language-js">- a\n\n# b</code></pre><p>c</p>' },
  {
    text: '1. a\n\n   ```c++ title\n   b {\n     c\n   ```\n2. d\n   ~~~\n   ```\n   ~~~\n3. e\n\n1. f',
    html:
      '<ol><li><p>a</p></li></ol><pre><code class="language-cpp">b {\n  c</code></pre><ol start="2"><li><p>d</p></li></ol>' +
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
    text: '> a\n>> b\n> > c\n> d\n-->\n>>e',
    html: '<blockquote><p>a</p><blockquote><p>b</p><p>c</p></blockquote><p>d</p></blockquote><p>--&gt;</p><p>&gt;&gt;e</p>',
  },
  {
    text: '   1. a\n   goes on\n  B. b',
    html: '<ol><li><p>a goes on</p></li></ol><p>  B. b</p>',
  },
  {
    text: '- 3. a\n- b\n  1. c\n  5. d\n- e\n\n1. f\n1. g\n\n1. h\n2. i',
    html:
      '<ul><li><p>3. a</p></li><li><p>b</p></li></ul><p>  1. c</p><p>  5. d</p><ul><li><p>e</p></li></ul>' +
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
    text: 'x\n| a | b\\|c |\n|---|--:|\n| 1 | |\n2 | 3 | 4\ny',
    html:
      '<p>x</p><table><tbody><tr><th><p>a</p></th><th style="text-align: right"><p>b|c</p></th><th><p></p></th></tr>' +
      '<tr><td><p>1</p></td><td style="text-align: right"><p></p></td><td><p></p></td></tr>' +
      '<tr><td><p>2</p></td><td style="text-align: right"><p>3</p></td><td><p>4</p></td></tr></tbody></table><p>y</p>',
  },
  { text: '```\nnever closed', html: null },
  { text: 'just\ntext', html: null },
])('$text', ({ text, html }) => {
  expect(paste(text)).toBe(html)
})

test('a line of thousands of quote signs stays as it was written', () => {
  expect(paste('> '.repeat(20_000))).toBe(null)
})

test('what is no text stays in its line', () => {
  const line = paragraph!.create(null, [schema.text('- see '), inlineEvent!.create({ id: 'e' })])
  const [list] = readMarkdownLines([line], schema)!
  expect(writePageHtml(doc!.create(null, list))).toBe(
    '<ul><li><p>see <inline-event id="e"></inline-event></p></li></ul>',
  )
})
