import type { ParsedComponents, ParsedResult } from 'chrono-node'
import { casual, GB } from 'chrono-node/en'
import { addDays, addHours, differenceInHours, set, startOfDay } from 'date-fns'
import type { QuickaddOptions } from './QuickAddResult'

/** A date as it stands in a text. */
export interface DatePhrase {
  index: number
  text: string
  isTimed: boolean
  /** False for a time alone, which means the next moment at which a clock shows it. */
  namesDay: boolean
  start: Date
  /** Of whole days the last one. Without a range it is the start. */
  end: Date
}

interface PhraseOptions extends Partial<QuickaddOptions> {
  /** A weekday, or a date without its year, is the nearest one and not the next. */
  nearest?: boolean
}

const HALF_DAY = 12
/** Nobody makes an appointment for an earlier hour of the morning without saying so. */
const FIRST_MORNING_HOUR = 8

/** What names a day or a time, in the order of the text. This module is large: others import it when they need it. */
export function findDatePhrases(text: string, now: Date, options?: PhraseOptions): DatePhrase[] {
  const parser = options?.date_format === 'EU' ? GB : casual
  return parser.parse(text, now, { forwardDate: !options?.nearest }).flatMap(found => {
    const phrase = readPhrase(found)
    if (!phrase) return []
    const meant = options?.pm_bias && leavesHalfOfDayOpen(found) ? inAfternoon(phrase) : phrase
    return [meant.isTimed && !meant.namesDay ? onNextDayWith(meant, now) : meant]
  })
}

function readPhrase({ index, text, start, end }: ParsedResult): DatePhrase | null {
  const ends = end ? [start, end] : [start]
  const place = { index, text, namesDay: ends.some(knowsDay) }
  if (ends.every(moment => moment.isCertain('hour'))) {
    return {
      ...place,
      isTimed: true,
      ...(end ? readTimeRange(start, end) : { start: start.date(), end: start.date() }),
    }
  }
  if (!ends.every(knowsDay)) return null
  return { ...place, isTimed: false, start: startOfDay(start.date()), end: startOfDay((end ?? start).date()) }
}

function knowsDay(moment: ParsedComponents): boolean {
  return moment.isCertain('day') || moment.isCertain('weekday')
}

/** "3-5pm" begins in the afternoon, "11-1pm" in the morning. */
function readTimeRange(from: ParsedComponents, to: ParsedComponents): { start: Date; end: Date } {
  const [start, end] = [from.date(), to.date()]
  const endsInAfternoon = to.isCertain('meridiem') && end.getHours() >= HALF_DAY
  if (from.isCertain('meridiem') || !endsInAfternoon || differenceInHours(end, start) >= 2 * HALF_DAY)
    return { start, end }

  const sameDayEnd = set(start, { hours: end.getHours(), minutes: end.getMinutes() })
  const morning = set(start, { hours: start.getHours() % HALF_DAY })
  const afternoon = addHours(morning, HALF_DAY)
  return { start: afternoon < sameDayEnd ? afternoon : morning, end: sameDayEnd }
}

function leavesHalfOfDayOpen({ start, end, text }: ParsedResult): boolean {
  const hour = start.get('hour') ?? 0
  const isSaid = start.isCertain('meridiem') || end?.isCertain('meridiem') || /\b0\d[:.]\d\d|morning|\bin\b/i.test(text)
  return start.isCertain('hour') && !isSaid && hour > 0 && hour < FIRST_MORNING_HOUR
}

function inAfternoon(phrase: DatePhrase): DatePhrase {
  const start = addHours(phrase.start, HALF_DAY)
  return { ...phrase, start, end: phrase.end < start ? addHours(phrase.end, HALF_DAY) : phrase.end }
}

function onNextDayWith(phrase: DatePhrase, now: Date): DatePhrase {
  const today = moveToDay(phrase, now)
  return today.start < now ? moveToDay(phrase, addDays(now, 1)) : today
}

/** The time of day and the length stay. */
export function moveToDay(phrase: DatePhrase, day: Date): DatePhrase {
  const start = set(phrase.start, { year: day.getFullYear(), month: day.getMonth(), date: day.getDate() })
  return { ...phrase, start, end: new Date(start.getTime() + phrase.end.getTime() - phrase.start.getTime()) }
}
