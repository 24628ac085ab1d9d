import { parseHTML } from 'linkedom'
import { expect, test } from 'vitest'
import { pageSchema, readPageHtml } from '@/shared/pageHtml'
import { findTextPosition } from './findTextPosition'

const parse = (html: string) => parseHTML(`<html><body>${html}</body></html>`).document.body

test.each([
  ['cat', '<p>we concatenate</p><p>the cat sleeps</p>', 'cat'],
  ['even', '<p>seventeen</p>', 'even'],
  ['cat', '<p><inline-document-link id="a" title="Education"></inline-document-link></p><p>the cat</p>', 'cat'],
  ['12.500', '<p>12 eggs, 112.500 and 12.500 in all</p>', '12.500'],
  ['500', '<p>at 8:30 about 12.500, so</p>', '12.500'],
  ['8', '<p>at 18:30 or 8:30</p>', '8:30'],
  ['増加した', '<p>前年比で<strong>増加</strong>した。</p>', '増加した'],
  ['heron', '<p>see <a href="https://example.org/Heron">this bird</a></p>', 'this bird'],
  ['heron', '<p>a</p><mermaid-component expression="graph TD\\n A(Heron)"></mermaid-component>', 'mermaid-component'],
  ['heron', '<p>a</p>', undefined],
])('"%s" is found in %s', (text, html, expected) => {
  const doc = readPageHtml(html, pageSchema(), parse)
  const place = findTextPosition(doc, text)
  const found = place && (doc.textBetween(place.from, place.to) || doc.nodeAt(place.from)?.type.name)
  expect(found).toBe(expected)
})
