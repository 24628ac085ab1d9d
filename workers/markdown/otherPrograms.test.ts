import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import { EntityStorage } from './entityIndex/EntityStorage'
import { MarkdownConverter } from './MarkdownConverter'

const folder = join(import.meta.dirname, 'fixtures/vault')
const files = readdirSync(folder, { recursive: true, encoding: 'utf8' })
  .filter(file => file.endsWith('.md'))
  .map(file => join(folder, file))

const storage = new EntityStorage({ os: 'linux' })
storage.set('vault', 'vault', { id: 'vault', filepath: folder })
storage.set(
  'vault',
  'document',
  files.map(filepath => ({ id: filepath.replace(/\W/g, '-'), title: basename(filepath, '.md'), filepath })),
)
const converter = new MarkdownConverter(storage, error => {
  throw error
})

function rewrite(content: string, filepath = join(folder, 'page.md')): string {
  const [html = ''] = converter.parseMDtoHTML('vault', [{ content, filepath }])
  return converter.parseHTMLtoMD('vault', [{ content: html, filepath }])[0]!
}

test.each(files.map(file => [basename(file), file]))('"%s" is written as it was read', (_name, filepath) => {
  const text = readFileSync(filepath, 'utf8')
  expect(rewrite(text, filepath)).toBe(text)
})

test.each([
  { name: 'signs of lists and emphasis', text: '* a\n  + __b__ _c_\n', written: '- a\n    - **b** *c*\n' },
  { name: 'paths longer than needed', text: '[[Journal/2024-05-01]]', written: '[[2024-05-01]]\n' },
  { name: 'lines that go on', text: '- a\n  b\n\n> c\nd', written: '- a b\n\n> c\n> d\n' },
  { name: 'empty lines in a list', text: '1. a\n\n   - b\n\n2. c', written: '1. a\n    - b\n\n2. c\n' },
  { name: 'code by indent', text: 'a\n\n    b\n', written: 'a\n\n```\nb\n```\n' },
  { name: 'text behind a formula', text: '$$x$$ __b__', written: '$$\nx\n$$\n**b**\n' },
  { name: 'formulas in lists', text: '- $$x$$ or $$y$$', written: '- $x$ or $$y$$\n' },
  {
    name: 'references in addresses',
    text: '[a](https://b.c/?d=1&amp;e=2 "f &amp; g")',
    written: '[a](https://b.c/?d=1&e=2 "f & g")\n',
  },
  {
    name: 'signs beside what leads nowhere',
    text: '- \\*a\\* __b__ [[Missing]] ![c](d.png)',
    written: '- \\*a\\* **b** [[Missing]] ![c](d.png)\n',
  },
  {
    name: 'linked images whose addresses are still to be written',
    text: '[![a][b]][c]\n[![a][c]][b]\n\n[b]: https://d.e',
    written: '[![a][b]][c]\n[![a][c]][b]\n\n[b]: https://d.e\n',
  },
  { name: 'line ends', text: 'a\r\nb\r\n', written: 'a\nb\n' },
])('$name have one form', ({ text, written }) => {
  expect(rewrite(text)).toBe(written)
})
