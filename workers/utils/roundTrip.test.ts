/*
 * Runs every fixture through the converter both ways, from HTML to markdown and back. All tests
 * share one converter, whose storage is filled with the fixture records as the module loads.
 */
import { describe, expect, test } from 'vitest'
import { fixtureRecords, pageFixtures, withoutMadeIds } from '@/shared/pageHtml/fixtures'
import type { EntityType } from '@/shared/constants'
import { EntityStorage } from './entityIndex/EntityStorage'
import { MarkdownConverter } from './MarkdownConverter'

function createConverter(): MarkdownConverter {
  const storage = new EntityStorage({ os: 'linux' })
  for (const [kind, records] of Object.entries(fixtureRecords)) storage.set('vault', kind as EntityType, records)
  // The handler throws whatever it is given instead of noting it and going on.
  return new MarkdownConverter(storage, error => {
    throw error
  })
}

const converter = createConverter()
const page = { filepath: '/home/ada/Notes/Page.md' }

describe.each(pageFixtures)('$name', ({ html, markdown }) => {
  test('becomes markdown', () => {
    expect(converter.parseHTMLtoMD('vault', [{ ...page, content: html }])).toEqual([markdown])
  })

  test('is read back', () => {
    const [read = ''] = converter.parseMDtoHTML('vault', [{ ...page, content: markdown }])
    // What withoutMadeIds takes out is gone from both sides, so it cannot make them differ.
    expect(withoutMadeIds(read)).toBe(withoutMadeIds(html))
  })
})
