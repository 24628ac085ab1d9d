import type { QueryOptions } from '@/shared/bus/requests/search'
import { findDatePhrases } from '@/shared/quickAdd/findDatePhrases'
import { toIndexDay } from '../fields/readValues'
import type { PreparedQuery } from './prepareQuery'

/**
 * Finds the day that a query names, such as "next friday". It is read here and not by another service, for which every
 * list of results would have to wait.
 */
export function prepareNLPQuery(text: string, { dateTimeOptions }: QueryOptions): Partial<PreparedQuery> {
  const [phrase] = findDatePhrases(text, new Date(), { date_format: dateTimeOptions?.dateFormat, nearest: true })
  const date = phrase && !phrase.isTimed && toIndexDay(phrase.start)
  if (!date) return {}
  return phrase.text.trim() === text.trim() ? { date, dateOnly: true, query: `${date} ${text}` } : { date }
}
