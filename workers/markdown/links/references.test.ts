import { expect, test } from 'vitest'
import { withoutMadeIds } from '@/shared/pageHtml/fixtures'
import { referenceFixtures } from '@/shared/pageHtml/fixtures/references'
import { findAddressedFile, listReferences } from '@/shared/pageHtml/patterns'
import { EntityStorage } from '../entityIndex/EntityStorage'
import { MarkdownConverter } from '../MarkdownConverter'

const files = ['Plan.md', 'Old.markdown', 'SHOUT.MD', 'a.png', 'a b.png', 'a.mp4', 'sketch.pdf']
const kindOf = (file: string) => (/\.(?:md|markdown)$/i.test(file) ? 'document' : 'image')

function createVault(folder: string) {
  const storage = new EntityStorage({ os: 'linux' })
  const place = (into: string) => {
    for (const file of files.filter(name => name !== 'sketch.pdf'))
      storage.set('v', kindOf(file), { id: file.replace(/\W/g, '-'), name: file, filepath: `/v/${into}/${file}` })
  }
  storage.set('v', 'vault', { id: 'v', filepath: '/v' })
  place(folder)
  return { converter: new MarkdownConverter(storage, error => expect.fail(error.message)), place }
}

const page = { id: 'page', filepath: '/v/Page.md' }
const former = Object.fromEntries(files.map(file => [file.replace(/\W/g, '-'), [`/v/Work/${file}`]]))
const others = { '/v/Work/sketch.pdf': '/v/Jobs/sketch.pdf' }

test.each(referenceFixtures)('$name is found in the page, and follows its folder', fixture => {
  const { markdown, yamlHeader, file, isPicture } = fixture
  const { converter, place } = createVault('Work')
  const [content] = converter.parseMDtoHTML('v', [{ ...page, content: markdown }])

  const named = listReferences({ content, yamlHeader }).filter(({ by, target }) => {
    const path = by === 'address' ? findAddressedFile(target, page.filepath, '/v') : `/v/${target}`
    return by === 'id'
      ? target === file?.replace(/\W/g, '-')
      : path === `/v/Work/${file}` || `${path}.md` === `/v/Work/${file}`
  })
  expect(named.length > 0).toBe(file !== undefined)
  expect(named.some(reference => reference.isPicture)).toBe(Boolean(isPicture))

  place('Jobs')
  const [renewed] = converter.renewLinks('v', [{ ...page, content, mdContent: markdown, yamlHeader }], {
    formerPaths: former,
    otherFiles: others,
  })
  const moved = (text?: string) => (file ? text?.replace('Work/', 'Jobs/') : text)
  const unescaped = (text?: string) => text?.replaceAll('%20', ' ').replace(/<(Jobs[^<>]*)>/, '$1')
  expect(unescaped(renewed?.mdContent)).toBe(unescaped(moved(markdown)))
  expect(renewed?.yamlHeader).toBe(moved(yamlHeader))
  // What the page says now is what its file says.
  const [read] = converter.parseMDtoHTML('v', [{ ...page, content: renewed?.mdContent }])
  expect(withoutMadeIds(renewed!.content)).toBe(withoutMadeIds(read!))
})
