import type { QueryOptions, SearchHit } from '@/shared/bus/requests/search'
import { SearchIndex } from '@/shared/constants'
import { toDailyDocTitle } from '@/shared/dates'
import { highlightWhole } from '../highlights/buildHighlightSegments'
import type { RawResult } from '../indexes/RecordIndex'
import { toDailyDoc } from './normalizeResults'
import type { PreparedQuery } from './prepareQuery'
import { isPageOfTheDay } from './prepareQueryOptions'

/**
 * When the query is a date, such as "tomorrow", and that day has no page yet, this answers a result that leads to the
 * day.
 */
export function createDailyDocIfNeeded(
  prepared: PreparedQuery,
  options: QueryOptions,
  results: RawResult[],
): SearchHit | null {
  if (options.skipCreateDailyDocIfNeeded || !prepared.date || !prepared.dateOnly) return null
  if (results.some(({ entry }) => isPageOfTheDay(entry, prepared, options))) return null

  const dailyDoc = toDailyDoc(prepared.date)
  const title = toDailyDocTitle(dailyDoc)
  const now = new Date().toISOString()
  return {
    id: '',
    vaultId: options.activeVault.id,
    searchIndexType: SearchIndex.MY_DAY,
    query: prepared.query,
    title,
    dailyDoc,
    content: '<p></p>',
    projectId: null,
    createdAt: now,
    updatedAt: now,
    highlights: { title: highlightWhole(title) },
  }
}
