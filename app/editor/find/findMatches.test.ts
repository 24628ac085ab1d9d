import { parseHTML } from 'linkedom'
import { expect, test } from 'vitest'
import { pageSchema, readPageHtml } from '@/shared/pageHtml'
import { findMatches } from './findMatches'

const parse = (html: string) => parseHTML(`<html><body>${html}</body></html>`).document.body
const link = '<inline-document-link id="a" title="Björn Berg"></inline-document-link>'
const renamed = '<inline-document-link id="a" title="Plan" oc="#Costs|the prices"></inline-document-link>'
const event = '<inline-event id="b" name="Standup"></inline-event>'

test.each([
  { term: 'bjorn', html: '<p>Björn, BJØRN and Bjo\u0308rn B</p>', found: ['Björn', 'BJØRN', 'Bjo\u0308rn'] },
  { term: 'Crème', html: '<p>Cre\u0300me creme</p>', found: ['Cre\u0300me', 'creme'] },
  { term: 'a.b', html: '<p>axb A<strong>.B</strong></p><p>a.</p><p>b</p>', found: ['A.B'] },
  { term: 'b', html: `<p>b ${link}b</p>`, found: ['b', '[]', 'b'] },
  { term: 'with björn berg: call', html: `<p>${event} with ${link}: call him</p>`, found: ['with []: call'] },
  { term: 'standup', html: `<h2>${event}</h2>`, found: ['[]'] },
  { term: 'prices', html: `<p>${link}${renamed}</p>`, found: ['[]'] },
  { term: 'plan', html: `<p>${renamed}</p>`, found: [] },
  { term: 'xy', html: '<p>x<inline-katex-component expression="z"></inline-katex-component>y</p>', found: [] },
])('"$term" is found in $html', ({ term, html, found }) => {
  const doc = readPageHtml(html, pageSchema(), parse)
  expect(findMatches(doc, term).map(({ from, to }) => doc.textBetween(from, to, '', '[]'))).toEqual(found)
})
