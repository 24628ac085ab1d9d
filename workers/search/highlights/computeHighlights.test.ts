import { expect, test } from 'vitest'
import type { HighlightSegment, MatchedTerms } from '@/shared/bus/requests/search'
import { computeHighlights } from './computeHighlights'

const shown = (segments: HighlightSegment[] = []) =>
  segments.map(({ highlight, text }) => (highlight ? `[${text}]` : text)).join('')
const matchOf = (field: string, terms: string[]): MatchedTerms => Object.fromEntries(terms.map(term => [term, [field]]))

test.each([
  { title: 'Weekly planning', query: 'plan', terms: ['planning'], marked: 'Weekly [plan]ning' },
  { title: 'Start with art', query: 'ART', terms: ['art'], marked: 'Start with [art]' },
  { title: 'Plan the planet', query: 'plan', terms: ['plan', 'planet'], marked: '[Plan] the planet' },
  { title: 'Planning', query: 'planning pla', terms: ['planning', 'lanning'], marked: '[Pla][nning]' },
  { title: 'Planning', query: 'plxanning', terms: ['planning'], marked: '[Pl][anning]' },
  { title: 'Masse der Straße', query: 'strasse', terms: ['strasse'], marked: 'Masse der [Straße]' },
  { title: 'Café İzmir', query: 'cafe izmir', terms: ['cafe', 'izmir'], marked: '[Café] [İzmir]' },
  { title: '東京の東京都庁', query: '東京都 の', terms: ['東京', '京都'], marked: '東京の[東京都]庁' },
  {
    title: 'Say "so long" to Łódź',
    query: '"so long", lodz',
    terms: ['so', 'long', 'lodz'],
    marked: 'Say "[so] [long]" to [Łódź]',
  },
])('"$query" marks $marked', ({ title, query, terms, marked }) => {
  const highlights = computeHighlights({ title, query, dailyDoc: null, match: matchOf('title', terms) }, {})
  expect(shown(highlights.title)).toBe(marked)
  expect(highlights).not.toHaveProperty('content')
})

const dots = (count: number) => '.'.repeat(count)
test.each([
  { name: 'deep in the text', content: `${dots(100)}owl${dots(100)}`, excerpt: ` ${dots(35)}[owl]${dots(32)}` },
  { name: 'beside a cut emoji', content: `😀😀${dots(34)}owl${dots(31)}😀`, excerpt: `  ${dots(34)}[owl]${dots(31)} ` },
  { name: 'near its beginning', content: `${dots(10)}owl${dots(100)}`, excerpt: `${dots(10)}[owl]${dots(32)}` },
  { name: 'two that are close', content: `owl${dots(17)}elk${dots(99)}`, excerpt: `[owl]${dots(17)}[elk]${dots(32)}` },
  { name: 'two far apart', content: `owl${dots(97)}elk`, excerpt: `[owl]${dots(32)} ${dots(35)}[elk]` },
])('the excerpt of a match: $name', ({ content, excerpt }) => {
  const terms = ['elk', 'owl'].filter(term => content.includes(term))
  const result = { title: '', query: 'elk owl', dailyDoc: null, content, match: matchOf('content', terms) }
  expect(shown(computeHighlights(result, { fields: ['content'] }).content)).toBe(excerpt)
})
