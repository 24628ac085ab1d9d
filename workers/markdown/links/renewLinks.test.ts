import { expect, test } from 'vitest'
import { EntityStorage } from '../entityIndex/EntityStorage'
import { MarkdownConverter } from '../MarkdownConverter'

test.each([
  { name: 'a list in its own style', before: '* a [[Plan]]\n+ b', after: '* a [[Aim]]\n+ b' },
  {
    name: 'a name in a table',
    before: '| a |\n|:-:|\n| [[Plan\\|mine]] |',
    after: '| a |\n|:-:|\n| [[Aim\\|mine]] |\n',
  },
  {
    name: 'a diagram of the same words',
    before: '```mermaid\nA[[Plan]]\n```\n[[Plan]]',
    after: '```mermaid\nA[[Plan]]\n```\n[[Aim]]\n',
  },
  { name: 'a namesake', before: '[[Old/Plan]] [[Work/Plan]]', after: '[[Old/Plan]] [[Aim]]\n' },
  { name: 'a page that has the old name now', before: '[[Plan]]', taken: true, after: '[[Aim]]\n' },
  {
    name: 'its address',
    before:
      '* [a](Work/Plan.md#b)  \n[b](./Work/Plan) [[Plan]] `[c](Work/Plan.md)` [d](Work.md) [see][e]\n\n[e]: Work/Plan.md "f"\n\n[^1]: Work/Plan.md\n\n[f]: Work/Plan',
    after:
      '* [a](Work/Aim.md#b)  \n[b](./Work/Aim) [[Aim]] `[c](Work/Plan.md)` [d](Work.md) [see][e]\n\n[e]: Work/Aim.md "f"\n\n[^1]: Work/Plan.md\n\n[f]: Work/Plan',
  },
  {
    name: 'the HTML of a table',
    before:
      '<table><tbody><tr><td><ul><li><p><a href="Work/Plan.md">Plan</a></p></li></ul></td></tr></tbody></table>\n',
    after: '<table><tbody><tr><td><ul><li><p><a href="Work/Aim.md">Aim</a></p></li></ul></td></tr></tbody></table>\n',
  },
  { name: 'the name that a link was given by itself', before: '[[Work/Plan|Plan]]', after: '[[Aim]]\n' },
])('a link follows its page past $name', ({ before, after, taken }) => {
  const storage = new EntityStorage({ os: 'linux' })
  const converter = new MarkdownConverter(storage, error => expect.fail(error.message))
  storage.set('v', 'vault', { id: 'v', filepath: '/v' })
  storage.set('v', 'document', { id: 'p', title: 'Plan', filepath: '/v/Work/Plan.md' })
  if (before.includes('Old')) storage.set('v', 'document', { id: 'o', title: 'Plan', filepath: '/v/Old/Plan.md' })
  const filepath = '/v/Page.md'
  const [content] = converter.parseMDtoHTML('v', [{ content: before, filepath }])

  storage.set('v', 'document', { id: 'p', title: 'Aim', filepath: '/v/Work/Aim.md' })
  if (taken) storage.set('v', 'document', { id: 'n', title: 'Plan', filepath: '/v/Plan.md' })
  const [renewed] = converter.renewLinks('v', [{ content, mdContent: before, filepath }], {
    formerPaths: { p: ['/v/Work/Plan.md'] },
  })
  expect(renewed?.mdContent).toBe(after)
  // Once the page is deleted, a link shows the title that it remembers.
  expect(renewed?.content).not.toContain('id="p" title="Plan"')
})

test('the links of a page that moves itself lead where they led', () => {
  const storage = new EntityStorage({ os: 'linux' })
  const converter = new MarkdownConverter(storage, error => expect.fail(error.message))
  storage.set('v', 'vault', { id: 'v', filepath: '/v' })
  storage.set('v', 'document', { id: 'p', title: 'My plan', filepath: '/v/Work/My plan.md' })
  const mdContent = '[a](Work/My%20plan.md) [b](Work/sketch.pdf) [c](https://example.org/Work/My%20plan.md)\n'
  const [content] = converter.parseMDtoHTML('v', [{ content: mdContent, filepath: '/v/Page.md' }])

  const moved = { id: 'own', content, mdContent, filepath: '/v/Work/Deep/Page.md' }
  const [renewed] = converter.renewLinks('v', [moved], { formerPaths: { own: ['/v/Page.md'] } })
  expect(renewed).toEqual({
    mdContent: mdContent.replace('Work', '..'),
    content: content!.replace('Work', '..'),
  })
})

const place = (folder: string, name: string) => `/v/${folder}${name}`

test.each([
  { name: 'has a namesake at the new place', text: '![](image.png)', renewed: '![](../Work/image.png)' },
  {
    name: 'has none there',
    text: '![a|300](<image 2.png> "b")\n\n* c',
    renewed: '![a|300](../Work/image%202.png "b")\n\n* c',
  },
  {
    name: 'stands in a line',
    text: 'see ![](image%202.png) `![](image.png)`',
    renewed: 'see ![](../Work/image%202.png) `![](image.png)`',
  },
  { name: 'is embedded by its name', text: '![[image 2.png]]', renewed: '![[image 2.png]]' },
  {
    name: 'is embedded by a name that is another one there',
    text: '![[image.png]]',
    renewed: '![image.png](../Work/image.png)\n',
  },
])('the page that has moved leads to its own picture, which $name', ({ text, renewed }) => {
  const storage = new EntityStorage({ os: 'linux' })
  const converter = new MarkdownConverter(storage, error => expect.fail(error.message))
  storage.set('v', 'vault', { id: 'v', filepath: '/v' })
  for (const [folder, name] of [
    ['Work/', 'image.png'],
    ['Work/', 'image 2.png'],
    ['Home/', 'image.png'],
  ] as const)
    storage.set('v', 'image', { id: folder + name, name, filepath: place(folder, name) })
  const [content] = converter.parseMDtoHTML('v', [{ content: text, filepath: '/v/Work/Plan.md' }])
  const moved = { id: 'p', content, mdContent: text, filepath: '/v/Home/Plan.md' }
  const [page] = converter.renewLinks('v', [moved], { formerPaths: { p: ['/v/Work/Plan.md'] } })
  expect(page?.mdContent).toBe(renewed)
})

test('a page whose name holds a "#" is linked so that other programs find it too, and the link follows it', () => {
  const storage = new EntityStorage({ os: 'linux' })
  const converter = new MarkdownConverter(storage, error => expect.fail(error.message))
  storage.set('v', 'vault', { id: 'v', filepath: '/v' })
  storage.set('v', 'document', { id: 'b', title: 'Bob #1', filepath: '/v/Men/Bob #1.md' })
  const page = { id: 'p', filepath: '/v/Work/Plan.md' }
  const link = (oc: string) => `<inline-document-link id="b"${oc} title="Bob #1"></inline-document-link>`
  const content = `<p>${link('')} ${link(' oc="#Top|him"')}</p>`
  const [mdContent] = converter.parseHTMLtoMD('v', [{ ...page, content }])
  expect(mdContent).toBe(
    '[Bob #1](../Men/Bob%20%231.md "preview:velnor/page") [him](../Men/Bob%20%231.md#Top "preview:velnor/page")\n',
  )
  expect(converter.parseMDtoHTML('v', [{ ...page, content: mdContent }])).toEqual([content])

  storage.set('v', 'document', { id: 'b', title: 'Bob', filepath: '/v/Bob.md' })
  const [renewed] = converter.renewLinks('v', [{ ...page, content, mdContent }], {
    formerPaths: { b: ['/v/Men/Bob #1.md'] },
  })
  expect(renewed?.mdContent).toBe('[[Bob]] [[Bob#Top|him]]\n')
})
