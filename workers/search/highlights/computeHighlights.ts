import {
  EXCERPT_REACH,
  type Highlights,
  type HighlightSegment,
  type MatchedTerms,
  type QueryOptions,
  type SearchHit,
} from '@/shared/bus/requests/search'
import { defaultDateTimeOptions, formatEventDateLabel } from '@/shared/dates'
import { foldLetters } from '@/shared/names/foldLetters'
import { buildHighlightSegments, highlightWhole } from './buildHighlightSegments'
import { matchCharacterRanges } from './matchCharacterRanges'
import { matchQueryWords, positionOf } from './matchQueryWords'

/** Half of an emoji, which is left where an excerpt was cut. */
const halfCharacter = /\p{Surrogate}/gu

export interface HighlightedResult extends Pick<SearchHit, 'title' | 'query' | 'dailyDoc' | 'start' | 'end'> {
  match: MatchedTerms
  labels?: string[]
  content?: string
}

/**
 * Finds the matches of the query in the texts that a row of the results shows, such as "Weekly [plan]ning" for "plan".
 */
export function computeHighlights(
  result: HighlightedResult,
  { dateTimeOptions = defaultDateTimeOptions, fields }: Pick<QueryOptions, 'dateTimeOptions' | 'fields'>,
): Highlights {
  const { title, dailyDoc, start, labels, match } = result
  const isFoundByDay = dailyDoc && Object.values(match).every(found => found.every(field => field === 'date'))
  const highlights: Highlights = {
    title: isFoundByDay ? highlightWhole(title) : highlightField(title, result, 'title'),
  }
  if (start) highlights.date = highlightDate(formatEventDateLabel(result, new Date(), dateTimeOptions), result)
  if (labels?.length) highlights.labels = highlightField(labels.join(' '), result, 'labels')
  if (fields?.includes('content')) highlights.content = contentSnippet(result)
  return highlights
}

/** "Friday" can find an event whose row says "26 Mar". Then no single word can be marked, and the whole date is. */
function highlightDate(label: string, result: HighlightedResult): HighlightSegment[] {
  const isSaid = foldLetters(label).includes(foldLetters(result.query).trim())
  return isSaid || termsIn('date', result).length === 0 ? highlightField(label, result, 'date') : highlightWhole(label)
}

function highlightField(text: string, result: HighlightedResult, field: string): HighlightSegment[] {
  const terms = termsIn(field, result)
  if (!text || terms.length === 0) return []
  const matches = matchQueryWords(text, result.query, terms, field === 'labels' ? '#' : '')
  const ranges = matches.map(({ word, position }) => matchCharacterRanges(text, word, position, text.length))
  return buildHighlightSegments(text, ranges)
}

/** The matches with a little of the text around each. */
function contentSnippet(result: HighlightedResult): HighlightSegment[] {
  const terms = termsIn('content', result)
  if (!result.content || terms.length === 0) return []
  const matches = matchQueryWords(result.content, result.query, terms, '')

  let excerpt = ''
  let previousEnd = 0
  for (const { position } of matches) {
    const [start, end] = [position - EXCERPT_REACH, position + EXCERPT_REACH]
    if (end === previousEnd) continue
    excerpt += (previousEnd > start ? '' : ' ') + result.content.slice(Math.max(previousEnd, start), end)
    previousEnd = end
  }
  excerpt = excerpt.replace(halfCharacter, ' ')

  const ranges = matches.map(({ word, term }) => {
    const start = Math.max(positionOf(foldLetters(excerpt), term), 0)
    return matchCharacterRanges(excerpt, word, start, start + term.length)
  })
  return buildHighlightSegments(excerpt, ranges)
}

function termsIn(field: string, { match }: HighlightedResult): string[] {
  return Object.keys(match).filter(term => match[term]?.includes(field))
}
