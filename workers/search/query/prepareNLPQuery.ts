import { casual, GB } from 'chrono-node/en'
import { addDays, startOfDay } from 'date-fns'
import type { QueryOptions } from '@/shared/bus/requests/search'
import { toIndexDay } from '../fields/readValues'
import type { PreparedQuery } from './prepareQuery'

/** Letters. Whatever is longer was pasted, and the parser would look for dates in it for minutes. */
const LONGEST_QUERY = 200
/** "24.12.", which the parser does not know. Without its last point, and beside words, it is a number. */
const dottedDay = /^\s*(\d\d?)\. ?(\d\d?)\.\s*$/

/**
 * Finds the day that a query names, such as "last friday". Other than that of a task it can be over. It is read here and
 * not by another service, for which every list of results would have to wait.
 */
export function prepareNLPQuery(text: string, { dateTimeOptions }: QueryOptions): Partial<PreparedQuery> {
  if (text.length > LONGEST_QUERY) return {}
  const isDayFirst = dottedDay.test(text) || (dateTimeOptions?.dateFormat === 'EU' && /\d[./]\d/.test(text))
  const query = text
    .trim()
    .replace(dottedDay, '$1/$2')
    .replace(/\bday after tomorrow\b/i, 'overmorrow')
    .replace(/^next week$/i, 'next monday')
  const [found] = (isDayFirst ? GB : casual).parse(query)
  const isWeekday = found?.start.isCertain('weekday') && !found.start.isCertain('day')
  if (!found || found.start.isCertain('hour') || !(isWeekday || found.start.isCertain('day'))) return {}

  const day = found.start.date()
  const isComing = isWeekday && day < startOfDay(new Date()) && !/\b(?:last|past)\b/i.test(found.text)
  const date = toIndexDay(isComing ? addDays(day, 7) : day)
  if (!date) return {}
  return found.text === query ? { date, dateOnly: true, query: `${date} ${text}` } : { date }
}
