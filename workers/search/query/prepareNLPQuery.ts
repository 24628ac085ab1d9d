import { en } from 'chrono-node'
import type { QueryOptions } from '@/shared/bus/requests/search'
import { DateFormat } from '@/shared/constants'
import { toIndexDay } from '../fields/readValues'
import type { PreparedQuery } from './prepareQuery'

/** The day that a query names. It is read here and not by a service, so that no list waits for it. */
export function prepareNLPQuery(text: string, { dateTimeOptions }: QueryOptions): Partial<PreparedQuery> {
  const parser = dateTimeOptions?.dateFormat === DateFormat.US ? en.casual : en.GB
  const [phrase] = parser.parse(text)
  const namesDay = phrase && (phrase.start.isCertain('day') || phrase.start.isCertain('weekday'))
  const date = namesDay && !phrase.start.isCertain('hour') && toIndexDay(phrase.date())
  if (!date) return {}
  return phrase.text.trim() === text.trim() ? { date, dateOnly: true, query: `${date} ${text}` } : { date }
}
