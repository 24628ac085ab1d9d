import type { QueryOptions } from '@/shared/bus/requests/search'
import { findDatePhrases } from '@/shared/quickAdd/findDatePhrases'
import { toIndexDay } from '../fields/readValues'
import type { PreparedQuery } from './prepareQuery'

/** The day that a query names. The built-in parser reads it here, so that no list waits for another service. */
export function prepareNLPQuery(text: string, { dateTimeOptions }: QueryOptions): Partial<PreparedQuery> {
  const [phrase] = findDatePhrases(text, new Date(), { date_format: dateTimeOptions?.dateFormat, nearest: true })
  const date = phrase && !phrase.isTimed && toIndexDay(phrase.start)
  if (!date) return {}
  return phrase.text.trim() === text.trim() ? { date, dateOnly: true, query: `${date} ${text}` } : { date }
}
