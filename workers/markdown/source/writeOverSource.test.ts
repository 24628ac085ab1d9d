import { expect, test } from 'vitest'
import { EntityStorage } from '../entityIndex/EntityStorage'
import { MarkdownConverter } from '../MarkdownConverter'

const filepath = '/v/Bb/Index.md'

function openVault() {
  const storage = new EntityStorage({ os: 'linux' })
  storage.set('v', 'vault', { id: 'v', filepath: '/v' })
  storage.set('v', 'device_media', { id: 'media', filepath: '/v/img/pic.png' })
  const addPage = (path: string, id = path) =>
    storage.set('v', 'document', { id, title: path.split('/').at(-1), filepath: `/v/${path}.md` })
  for (const path of ['A/Notes', 'Bb/Notes', 'Setup']) addPage(path)
  const converter = new MarkdownConverter(storage, error => expect.fail(error.message))
  const read = (content: string) => converter.parseMDtoHTML('v', [{ content, filepath }])[0]!
  const write = (content: string, mdContent: string) =>
    converter.parseHTMLtoMD('v', [{ content, mdContent, filepath }])[0]!
  return { storage, converter, addPage, read, write }
}

const texts = [
  'See [[Notes]] word\n',
  '[[#Setup]] word\n',
  '- word\n  ~~~\n  x\n  ~~~\n  - b\n',
  '- a\n  ~~~\n  word\n  ~~~\n  - b\n',
  '- a\n  ~~~\n  x\n  ~~~\n  - word\n',
  '1. Read:\n\n   > word\n',
  '| n | word |\n| - | ------- |\n| 1 | [[Setup|guide]] |',
  '| n | m |\n| - | - |\n| word | [[Setup|guide]] |\n',
  '\\[\\[Missing\\]\\] and [[Other]] word\n',
  '[[Notes]] is written as \\[\\[Notes\\]\\]\n\nword\n',
  'Click ![[pic.png]] to word on.\n',
  '- ![[pic.png]]\n\n![[pic.png]]\n\nword\n',
  '![[pic.png#x]] word ![[pic.png#y|300]]\n',
  'Use `![[pic.png#x]]` so: ![[pic.png#x]] word\n',
  '\\![[pic.png]] shows ![[pic.png]] word\n',
  'See <https://example.org/faq>.\nword\n',
  '- a\n\n  ```\n  x\n  ```\n- b\n\n  ```\n  word\n',
  'a ``\nfoo\n`` word\n',
  'Title\r\n=====\r\n\r\n* a\r\n\t+ __word__\r\n  goes on\r\n* c\n  \r\n***\r\n',
  '1) a\n1) word\n1) c\n# Close #',
  'a\n\n    word\n\n[b]: <https://c.d>\n[b] &copy; <b>e</b>  \nf',
]

test.each(texts)('one letter changes nothing else in %j', text => {
  const { read, write } = openVault()
  expect(write(read(text), text)).toBe(text)
  expect(write(read(text).replace('word', 'words'), text)).toBe(text.replace('word', 'words'))
})

test.each([
  { row: '| word   |  1 |', letter: '| words  |  1 |', words: '| word by word |  1 |', reason: 'the blanks behind it' },
  { row: '| x      | word |', letter: '| x      | words |', words: '| x      | word by word |', reason: 'no blanks' },
  {
    row: '| x | __a__ |   word |',
    letter: '| x | __a__ |  words |',
    words: '| x | __a__ | word by word |',
    reason: 'those before it',
  },
  { row: 'word   | 1', letter: 'words  | 1', words: 'word by word | 1', reason: 'those in a row without outer signs' },
])('what is added in the cell of $row uses up $reason', ({ row, letter, words }) => {
  const { read, write } = openVault()
  const columns = row.replace(/^\||\|$/g, '').split('|').length
  const table = (line: string) => `${row.replace(/\w/g, 'h')}\n${'|---'.repeat(columns)}|\n${line}\n\nend\n`
  const html = read(table(row))
  expect(write(html.replace('word', 'words'), table(row))).toBe(table(letter))
  expect(write(html.replace('word', 'word by word'), table(row))).toBe(table(words))
})

test.each([
  '| a    | b |\n|------|---|\n| word | 1 |\n| c    | d | e |\n',
  '| a | b |\n|---|--:|\n| x &nbsp; &nbsp;word | 1 |\n| c |\n',
])('one letter in a cell leaves the other rows of %j as they are', text => {
  const { read, write } = openVault()
  expect(write(read(text).replace('word', 'ward'), text)).toBe(text.replace('word', 'ward'))
})

test.each([
  { text: '<table>\n<tr><td>word</td></tr>\n</table>\n\nb', bold: '<strong>word</strong>' },
  { text: '<details>\n<summary>a</summary>\nword\n</details>', bold: '<strong>word</strong>' },
  { text: '> <div align="center">word</div>\n', bold: '<strong>word</strong>' },
  { text: '<script>\nlet word\n\nlet b\n</script>', bold: 'word' },
  { text: '<!-- a\nword -->\n\nb', bold: 'word' },
  { text: '**\\<details>** is a word\n', bold: '**word**' },
])('a word that becomes bold changes nothing else in $text', ({ text, bold }) => {
  const { read, write } = openVault()
  expect(write(read(text).replace('word', '<strong>word</strong>'), text)).toBe(text.replace('word', bold))
})

test.each(['![[pic.png#x]]', '![](../img/pic.png)'])(
  'the picture %s stays one in the file of a page that has it as text',
  picture => {
    const { write } = openVault()
    expect(write(`<p>${picture}</p><p>words</p>`, `${picture}\nword`)).toBe(`${picture}\nwords\n`)
  },
)

test('a picture that is typed by its name is one for other programs too', () => {
  const { write } = openVault()
  expect(write('<p>a</p><p>![[pic.png]] b</p>', 'a\n')).toBe('a\n![[pic.png]] b\n')
})

const item = (text: string) => `<li><p>${text}</p></li>`

test.each([
  {
    name: 'a whole line of HTML that becomes bold stays HTML',
    text: '<table>a</table>\n\nb',
    from: '&lt;table&gt;a&lt;/table&gt;',
    to: '<strong>&lt;table&gt;a&lt;/table&gt;</strong>',
    written: '<table>a</table>\n\nb',
  },
  {
    name: 'a new item takes the sign of its list',
    text: '* a\n* _b_\n\nc',
    from: '</ul>',
    to: `${item('n')}</ul>`,
    written: '* a\n* _b_\n* n\n\nc',
  },
  {
    name: 'counted items are counted on',
    text: '1) _a_\n2) b\n',
    from: '<li>',
    to: `${item('n')}<li>`,
    written: '1) n\n2) _a_\n3) b\n',
  },
  {
    name: 'a new line of code stays in its item',
    text: '- a\n  ~~~\n  x\n  ~~~\n  - b',
    from: 'x<',
    to: 'x\ny<',
    written: '- a\n  ~~~\n  x\n  y\n  ~~~\n  - b',
  },
  {
    name: 'a new line of a quote stays in its item',
    text: '1. a\n\n   > q\n',
    from: 'q</p>',
    to: 'q</p><p>r</p>',
    written: '1. a\n\n   > q\n   > r\n',
  },
  {
    name: 'a new nested item leaves those around it alone',
    text: '* a\n  goes on\n\n  * _b_\n    + d\n  * c\n',
    from: item('c'),
    to: item('n') + item('c'),
    written: '* a\n  goes on\n\n  * _b_\n    + d\n  * n\n  * c\n',
  },
  {
    name: 'so does a first one',
    text: '* a\n  * _b_\n* c\n',
    from: 'c</p>',
    to: `c</p><ul>${item('n')}</ul>`,
    written: '* a\n  * _b_\n* c\n    * n\n',
  },
  {
    name: 'text below a list is set apart',
    text: '+ a\r\n',
    from: '<p></p>',
    to: '<p>n</p>',
    written: '+ a\r\n\r\nn\r\n',
  },
  {
    name: 'code that was never closed is closed',
    text: '_a_\n\n~~~\nx',
    from: '</pre><p></p>',
    to: '</pre><p>n</p>',
    written: '_a_\n\n~~~\nx\n~~~\nn\n',
  },
  {
    name: 'a block that is written anew keeps its links',
    text: '__a b__ [[Notes]] \\[\\[No\\]\\] ![[pic.png]]',
    from: 'a b',
    to: 'a</strong></p><p><strong>b',
    written: '**a**\n**b** [[Notes]] \\[\\[No\\]\\]\n![[pic.png]]\n',
  },
  {
    name: 'a changed definition leaves the links to it and the rest alone',
    text: '* [a]\n* __b__\n\n[a]: https://c.d "e"',
    from: '"e"<',
    to: '"f"<',
    written: '* [a]\n* __b__\n\n[a]: https://c.d "f"\n',
  },
  {
    name: 'so does one that its links follow at once',
    text: '* [a][a]\n* __b__\n\n[a]: https://c.d/e',
    from: /d\/e/g,
    to: 'd/ef',
    written: '* [a][a]\n* __b__\n\n[a]: https://c.d/ef\n',
  },
  {
    name: 'a definition that becomes text leaves the rest alone, too',
    text: '* [a]\n* __b__\n\n[a]: https://c.d "e"',
    from: '"e"<',
    to: '"e" f<',
    written: '* [a]\n* __b__\n\n[a]: https://c.d "e" f\n',
  },
  {
    name: 'a definition that is removed leaves its address with the links',
    text: '* __b__\n* [a][b]\n\n[b]: https://c.d\n[e]: f\n',
    from: '<p>[b]: https://c.d</p>',
    to: '',
    written: '* __b__\n* [a](https://c.d)\n\n[e]: f\n',
  },
  {
    name: 'HTML that touches a table becomes text beside it',
    text: '| _a_ |\n|-|\n| b |\n<!-- c -->\n',
    from: '&lt;!--',
    to: 'n &lt;!--',
    written: '| _a_ |\n|-|\n| b |\n\nn <!-- c -->\n',
  },
  {
    name: 'a rule whose empty line goes makes no heading of the text above it',
    text: '__a__\n\n---\nb\n',
    from: '<p></p>',
    to: '',
    written: '__a__\n***\nb\n',
  },
  {
    name: 'nor does one whose empty line is written in',
    text: '# a\n\n---\n\n_b_\n---\n',
    from: '<p></p>',
    to: '<p>n</p>',
    written: '# a\nn\n***\n\n_b_\n---\n',
  },
  {
    name: 'code that is joined with the text above leaves a table further down alone',
    text: 'a\n\n    b\n    c\n\n&nbsp; | d\n-- | --\n_e_ | f\n',
    from: '</p><p></p><pre><code>b',
    to: 'b',
    written: 'ab\nc\n\n&nbsp; | d\n-- | --\n_e_ | f\n',
  },
  {
    name: 'a comment that is never closed becomes text',
    text: '<!-- a\n-->\n\n* __b__\n',
    from: '<p>--&gt;</p>',
    to: '',
    written: '\\<!-- a\n\n* __b__\n',
  },
  {
    name: 'so does HTML above a line that becomes an item',
    text: '<details>\na\n\n* __b__\n',
    from: '<p>a</p>',
    to: `<ul>${item('a')}</ul>`,
    written: '\\<details>\n- a\n\n\n* __b__\n',
  },
  {
    name: 'what was indented below an item that is none any more leaves the rest alone',
    text: '* __a__\n\nb\n\nc\n\nd\n\n1. e\n\n    - f\n\n      ~~~\n      g\n      ~~~\n\n    - h\n',
    from: /<ol><li><p>e<\/p>(.*?)<\/li><\/ol>/,
    to: '<p>e</p>$1',
    written: '* __a__\n\nb\n\nc\n\nd\n\ne\n- f\n\n```\ng\n```\n\n- h\n',
  },
  {
    name: 'a moved block takes its bytes along',
    text: '## a ##\nb\n# c\n# d\ne',
    from: /^(<h2.*?h2>)(.*h1>)/,
    to: '$2$1',
    written: 'b\n# c\n# d\n## a ##\ne',
  },
  {
    name: "blocks that get in each other's way when one between them goes leave the rest alone",
    text: '* __a__\n\nb\n\n\tc\n\nd\n\n\te\n',
    from: '<p>d</p>',
    to: '',
    written: '* __a__\n\nb\n\n```\nc\n```\n\n\n```\ne\n```\n',
  },
])('$name', ({ text, from, to, written }) => {
  const { read, write } = openVault()
  expect(write(read(text).replace(from, to), text)).toBe(written)
})

test.each([
  { text: '<details>\n__a__\n</details>\n\n## _b_ ##', written: '<details>\n__a__\n</details>\n\nn\n\n## _b_ ##' },
  { text: '__a__\n\n\tcode\n\n_b_', written: '__a__\n\nn\n\n\tcode\n\n_b_' },
])('what is typed into an empty line that $text needs leaves the rest alone', ({ text, written }) => {
  const { read, write } = openVault()
  const typed = read(text).replace('<p></p>', '<p>n</p>')
  expect(write(typed, text)).toBe(written)
  expect(write(typed.replace('<p>n', '<p>nm'), written)).toBe(written.replace('n\n\n', 'nm\n\n'))
})

test('links follow the definition that was changed before', () => {
  const { read, converter } = openVault()
  const text = '| _n_ | m |\n|-|-|\n| [x][a] | [y](https://c.d) |\n\n[a]: https://c.d/1\nword\n'
  const save = (storedContent: string, mdContent: string, from: string, to: string) => {
    const content = storedContent.replace(from, to)
    return { content, text: converter.parseHTMLtoMD('v', [{ content, storedContent, mdContent, filepath }])[0]! }
  }
  const first = save(read(text), text, '/1</p>', '/2</p>')
  expect(first.text).toBe(text.replace('/1', '/2'))
  const second = save(first.content, first.text, 'word', 'words')
  expect(second.text).toBe(text.replace('/1', '/2').replace('word', 'words'))
  expect(save(second.content, second.text, 'https://c.d/1"', 'https://e.f"').text).toContain('| [x](https://e.f) |')
})

test('links keep their text when pages come and go, and follow those that move', () => {
  const { read, write, addPage, storage } = openVault()
  const text = '* [[Later]] [[Bb/Notes|mine]] [[Setup]] word\n'
  const html = read(text)
  addPage('Later')
  addPage('Start', 'Setup')
  storage.remove('v', 'document', [{ id: 'A/Notes' }, { id: 'Bb/Notes' }])
  expect(write(html.replace('word', 'words'), text)).toBe('* [[Later]] [[Bb/Notes|mine]] [[Start]] words\n')
})

test('an image that is stored after its page gets its path into the file', () => {
  const { write, storage } = openVault()
  const html = '<image-component id="late" alt="bay"></image-component><p>word</p>'
  const text = write(html, 'word')
  storage.set('v', 'image', { id: 'late', filepath: '/v/Bb/bay.png' })
  expect(write(html, text)).toBe('![bay](bay.png)\nword')
})

test('an image that an earlier version named by its address in the cloud gets its path into the file again', () => {
  const { converter, storage } = openVault()
  const vaultId = crypto.randomUUID()
  storage.set(vaultId, 'vault', { id: vaultId, filepath: '/v' })
  storage.set(vaultId, 'image', { id: 'late', filepath: '/v/Bb/bay.png' })
  const content = '<image-component id="late"></image-component><p>words</p>'
  const mdContent = `![](/api/v1/${vaultId}/images/late)\nword`
  expect(converter.parseHTMLtoMD(vaultId, [{ content, mdContent, filepath }])).toEqual(['![](bay.png)\nwords\n'])
})

test('an image that is still to come from another device is named as it is there', () => {
  const { converter, storage } = openVault()
  const content = '<p>word</p><image-component id="late" alt="bay"></image-component><p>more</p>'
  const write = (...joinedTexts: string[]) =>
    converter.parseHTMLtoMD('v', [{ content, mdContent: 'word', joinedTexts, filepath }])[0]
  expect(write('![bay|300](bay.png)\n\nmore')).toBe('word\n![bay|300](bay.png)\nmore\n')
  // Another folder has one of that name.
  storage.set('v', 'image', { id: 'other', filepath: '/v/Bb/img/bay.png' })
  const [html] = converter.parseMDtoHTML('v', [{ content: '![bay](bay.png)', storedContent: content, filepath }])
  expect(html).toContain('id="late"')
  // Nobody knows which of them is meant.
  expect(write('![bay](bay.png)', '![bay](img/bay.png)')).toContain('<image-component id="late"')
})

test('an image that a text names as before and as now is shown once', () => {
  const { converter, read, storage } = openVault()
  const storedContent = '<image-component id="late" alt="bay"></image-component>'
  const [html] = converter.parseMDtoHTML('v', [{ content: '![bay](a.png)\n![bay](b.png)', storedContent, filepath }])
  expect(html!.split('id="late"')).toHaveLength(2)
  storage.set('v', 'image', { id: 'bay', filepath: '/v/Bb/bay.png' })
  storage.set('v', 'image', { id: 'bay', filepath: '/v/Bb/sea.png' })
  const countIn = (text: string) => read(text).split('id="bay"').length - 1
  expect(countIn('![bay](bay.png)\n\n![bay](sea.png)')).toBe(1)
  expect(countIn('![bay](../sea.png)\n![bay](sea.png)')).toBe(1)
  expect(countIn('![bay](bay.png)\n\n![bay](bay.png)')).toBe(2)
})

test('a page that moves takes its links along, past a namesake', () => {
  const { read, converter } = openVault()
  const page = { id: 'index', filepath: '/v/A/Index.md', content: read('[[Notes]]'), mdContent: '[[Notes]]' }
  expect(converter.renewLinks('v', [page], { formerPaths: { index: [filepath] } })).toMatchObject([
    { mdContent: '[[Bb/Notes|Notes]]\n' },
  ])
})

test.each([
  { name: 'below the last line', text: 'a\nb', to: '<p>b</p><p>n</p>', written: 'a\nb\nn\n' },
  { name: 'into the last line', text: 'a\nb', to: '<p>bn</p>', written: 'a\nbn\n' },
  { name: 'below one that has its end', text: 'a\nb\n', to: '<p>b</p><p>n</p>', written: 'a\nb\nn\n' },
  { name: 'nothing but Enter', text: 'a\nb\n', to: '<p>b</p><p></p>', written: 'a\nb\n' },
  { name: 'below empty lines', text: 'a\nb\n\n', to: '<p>b</p><p>n</p>', written: 'a\nb\nn\n\n' },
  { name: 'above a last line without an end', text: 'a\nb', to: '<p>n</p><p>b</p>', written: 'a\nn\nb' },
])('a line that is written ends, also the last: $name', ({ text, to, written }) => {
  const { read, write } = openVault()
  expect(write(read(text).replace('<p>b</p>', to), text)).toBe(written)
})

test('a few kilobytes do not become a million cells', () => {
  const { read, write } = openVault()
  const text = `${'|a'.repeat(1000)}|\n${'|-'.repeat(1000)}|\n${'|x|\n'.repeat(1000)}`
  expect(read(text).length).toBeLessThan(3 * text.length)
  expect(write(read(text), text)).toBe(text)
})

test('a page of very many lines is written as text like any other', () => {
  const { write } = openVault()
  expect(write(`${'<p></p>'.repeat(150_000)}<p>a</p>`, '')).toBe(`${'\n'.repeat(150_000)}a\n`)
}, 60_000)
