import { expect, test } from 'vitest'
import { findLinkedPage, findNamedFile } from '.'

const pages = [
  '/v/Docs/My guide.md',
  '/v/Docs/Deep/a.md',
  '/v/a.md',
  '/v/Docs/Old.markdown',
  '/v/SHOUT.MD',
  'C:\\v\\b.md',
].map(filepath => ({ filepath }))

test.each([
  ['../My%20guide.md#end', '/v/Docs/Deep/a.md', '/v/Docs/My guide.md'],
  ['./Deep/a', '/v/Docs/My guide.md', '/v/Docs/Deep/a.md'],
  ['../b.md', 'C:\\v\\x\\c.md', 'C:\\v\\b.md'],
  ['/Docs/Deep/a.md', '/v/Docs/My guide.md', '/v/Docs/Deep/a.md'],
  ['/a', '/v/Docs/Deep/a.md', '/v/a.md'],
  ['Old.markdown', '/v/Docs/My guide.md', '/v/Docs/Old.markdown'],
  ['../SHOUT.MD', '/v/Docs/My guide.md', '/v/SHOUT.MD'],
  ['#end', '/v/Docs/Deep/a.md', undefined],
  ['https://example.org/a.md', '/v/Docs/Deep/a.md', undefined],
])('%s on the page %s leads to %s', (address, filepath, found) => {
  const vaultFolder = filepath.startsWith('/') ? '/v' : 'C:\\v'
  expect(findLinkedPage(address, pages, { filepath }, vaultFolder)?.filepath).toBe(found)
})

test.each([
  { by: 'address', target: 'a.png', found: '/v/Docs/a.png', name: 'the one beside the page' },
  { by: 'address', target: '/a.png', found: '/v/a.png', name: 'the one at the top' },
  { by: 'address', target: 'Deep/my%20b.png?1', found: '/v/Docs/Deep/my b.png', name: 'the one on that way' },
  { by: 'address', target: 'my%20b.png', found: '/v/Docs/Deep/my b.png', name: 'one elsewhere of that name' },
  { by: 'address', target: 'my%20b.png', isPicture: false, found: undefined, name: 'none elsewhere, for a link' },
  { by: 'name', target: 'A.PNG', found: '/v/Docs/a.png', name: 'the nearest, in whatever case' },
] as const)('$target means $name', ({ found, name: _name, ...reference }) => {
  const files = ['/v/a.png', '/v/Docs/a.png', '/v/Docs/Deep/my b.png'].map(filepath => ({ filepath }))
  const picture = { isPicture: true, ...reference }
  expect(findNamedFile(picture, files, { filepath: '/v/Docs/Page.md' }, '/v')?.filepath).toBe(found)
})
