import { parseHTML } from 'linkedom'
import { expect, test } from 'vitest'
import { pageSchema, readPageHtml } from '@/shared/pageHtml'
import { findWordsInLine } from './findWordsInLine'

const parse = (text: string) => parseHTML(`<html><body>${text}</body></html>`).document.body

test.each([
  {
    name: 'none is found twice',
    html: '<p>brown</p><ul><li><p>a brown and quick fox</p></li></ul><p>quick</p>',
    terms: ['quick', 'qui', 'brown', 'none'],
    found: ['brown', 'quick'],
  },
  {
    name: 'the line with most of them wins',
    html: '<p>apple tree 1</p><p>a tree and a pineapple, 33</p><p>Apple tree 33!</p><p>apple tree 33</p>',
    terms: ['apple', 'tree', '33'],
    found: ['Apple', 'tree', '33'],
  },
  {
    name: 'one that was not typed to its end counts once',
    html: '<p>by train and tram</p><p>apples from a tree</p>',
    terms: ['apples', 'tr', 'train', 'tram'],
    found: ['apples', 'tr'],
  },
  {
    name: 'of several lines it is the one that the results show',
    html: '<p>train</p><p>a tree</p>',
    terms: ['tree', 'tr'],
    found: ['tree'],
  },
  {
    name: 'a picture is found where no line has the words',
    html: '<p>a</p><img src="heron.png">',
    terms: ['heron'],
    found: [''],
  },
])('words of a search: $name', ({ html, terms, found }) => {
  const doc = readPageHtml(html, pageSchema(), parse)
  expect(findWordsInLine(doc, terms).map(({ from, to }) => doc.textBetween(from, to))).toEqual(found)
})
