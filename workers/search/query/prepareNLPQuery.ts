import { findDatePhrases } from '@/shared/quickAdd/findDatePhrases'
import { toIndexDay } from '../fields/readValues'
import type { PreparedQuery } from './prepareQuery'

/** The day that a query names. The built-in parser reads it here, so that no list waits for another service. */
export function prepareNLPQuery(text: string): Partial<PreparedQuery> {
  const [phrase] = findDatePhrases(text, new Date())
  const date = phrase && !phrase.isTimed && toIndexDay(phrase.start)
  if (!date) return {}
  return phrase.text.trim() === text.trim() ? { date, dateOnly: true, query: `${date} ${text}` } : { date }
}
