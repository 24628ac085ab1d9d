import type { QueryOptions, SearchHit } from '@/shared/bus/requests/search'
import { SearchIndex } from '@/shared/constants'
import { isValidDate, parseDayKey, toDailyDocTitle } from '@/shared/dates'
import { computeHighlights } from '../highlights/computeHighlights'
import type { IndexEntry, RawResult } from '../indexes/RecordIndex'
import { readableText } from './readableText'

/**
 * Turns results into what the window shows. Highlighting takes most of the time of a search, so only results that will
 * be shown come here.
 */
export function normalizeResults(
  query: string,
  results: RawResult[],
  options: QueryOptions,
  textOf: (entry: IndexEntry) => string,
): SearchHit[] {
  return results.map(({ entry, score, isNamed, match }) => {
    const { id, vaultId, start, end, labels, prefix = '' } = entry
    const dailyDoc = dailyDocOf(entry)
    const hit: SearchHit = {
      id,
      vaultId,
      searchIndexType: dailyDoc ? SearchIndex.MY_DAY : entry.searchIndexType,
      title: dailyDoc ? toDailyDocTitle(dailyDoc) : prefix + entry.title,
      query,
      dailyDoc,
      score,
      isNamed,
      isArchived: entry.inactive,
      match,
      ...(start && { start, end }),
    }
    if (options.assistant) return hit
    const content = options.fields?.includes('content') ? readableText(textOf(entry), match) : undefined
    return { ...hit, highlights: computeHighlights({ ...hit, match, labels, content }, options) }
  })
}

/** "yyyy-MM-dd" of the index's "yyyyMMdd". */
export function toDailyDoc(day: string): string {
  return `${day.slice(0, 4)}-${day.slice(4, 6)}-${day.slice(6)}`
}

function dailyDocOf({ searchIndexType, date }: IndexEntry): string | null {
  if (searchIndexType !== SearchIndex.DOCUMENT || !date) return null
  return isValidDate(parseDayKey(toDailyDoc(date))) ? toDailyDoc(date) : null
}
