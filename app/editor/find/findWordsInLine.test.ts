import { parseHTML } from 'linkedom'
import { expect, test } from 'vitest'
import { pageSchema, readPageHtml } from '@/shared/pageHtml'
import { findWordsInLine } from './findWordsInLine'

test('all words of a search are found in the line of the first one, and none twice', () => {
  const html = '<p>brown</p><ul><li><p>a brown and quick fox</p></li></ul><p>quick</p>'
  const doc = readPageHtml(html, pageSchema(), text => parseHTML(`<html><body>${text}</body></html>`).document.body)
  const words = findWordsInLine(doc, ['quick', 'qui', 'brown', 'none'])
  expect(words.map(({ from, to }) => doc.textBetween(from, to))).toEqual(['brown', 'quick'])
})
