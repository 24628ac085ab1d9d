import { expect, test } from 'vitest'
import { findAddresses, findImageByName, findPictures } from './pictures'

const addresses = findAddresses([
  '[CI badge]: https://a.example/ci.svg "CI"',
  '[runs]: <https://a.example/runs>',
  'text',
])

test.each([
  [
    'a badge',
    'on [![CI](https://a.example/b.svg)](https://a.example/x) off',
    'https://a.example/b.svg → https://a.example/x',
  ],
  [
    'one whose addresses stand elsewhere',
    '[![CI][ci  badge]][runs]',
    'https://a.example/ci.svg → https://a.example/runs',
  ],
  ['one that is named by its own words', '![CI badge][]', 'https://a.example/ci.svg'],
  ['brackets and a title', '![a [b]](c_(d).png "e")', 'c_(d).png'],
  ['a file of the vault', '![[art/a b.png|300]] ![[Page]]', 'art/a b.png'],
  ['names as people write them', `![](a (1).png) ![](b c.png 'd')`, 'a (1).png, b c.png'],
  ['several', '![](a.png) [![](b.png)](c)', 'a.png, b.png → c'],
  ['one in HTML', 'a <a class=x href="b?c&amp;d"><img alt="" src=e.png width="40px" ></a>', 'e.png → b?c&d'],
  ['none in a comment, and none without an address', '<!-- ![](a.png) --> ![a][unknown] ![](', ''],
])('%s', (_name, text, found) => {
  const pictures = findPictures(text, addresses)
  expect(pictures.map(({ src, href }) => (href ? `${src} → ${href}` : src)).join(', ')).toBe(found)
  for (const { from, to } of pictures) expect(text.slice(from, to)).toMatch(/^\[?!\[.*[\])]$|^<a.*a>$/)
})

test.each([
  ['art/logo.png', 'own'],
  ['../My%20cat.png', 'cat'],
  // Two other pages have one of this name; to show the wrong one would tell what is theirs.
  ['icon.png', undefined],
  ['https://a.example/logo.png', undefined],
])('without paths, %s means the image %s', (address, id) => {
  const images = [
    { id: 'other', name: 'logo.png', ext: 'png', entityId: 'b' },
    { id: 'own', name: 'logo.png', ext: 'png', entityId: 'a' },
    { id: 'cat', name: 'My cat', ext: 'png', entityId: 'b' },
    { id: 'icon1', name: 'icon.png', ext: 'png', entityId: 'b' },
    { id: 'icon2', name: 'icon.png', ext: 'png', entityId: 'c' },
  ]
  expect(findImageByName(images, address, 'a')?.id).toBe(id)
})
