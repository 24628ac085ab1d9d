import { parseHTML } from 'linkedom'
import { expect, test } from 'vitest'
import { pageSchema, readPageHtml } from '@/shared/pageHtml'
import { findHeading } from './findHeading'

const headings = ['Install', "What's <em>new</em>?", 'Über uns', 'C &amp; C++', 'Install', '🚀 Go_on']
const html = headings.map(heading => `<h2>${heading}</h2>`).join('')
const doc = readPageHtml(html, pageSchema(), text => parseHTML(`<html><body>${text}</body></html>`).document.body)

test.each([
  ['#install', 0],
  ['#whats-new', 1],
  ["#What's new?", 1],
  ['#%C3%BCber-uns', 2],
  ['#c--c', 3],
  ['#install-1', 4],
  ['#-go_on', 5],
  ['#installation', -1],
])('%s leads to heading %i', (link, place) => {
  const position = findHeading(doc, link)
  expect(position === null ? -1 : doc.resolve(position).index()).toBe(place)
})
