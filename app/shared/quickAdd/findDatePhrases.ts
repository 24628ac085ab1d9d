import type { ParsedComponents, ParsedResult, ParsingResult } from 'chrono-node'
import { casual, GB } from 'chrono-node/en'
import {
  addDays,
  addYears,
  differenceInCalendarDays,
  differenceInHours,
  isSameDay,
  set,
  startOfDay,
  subDays,
  subYears,
} from 'date-fns'
import type { QuickaddOptions } from './QuickAddResult'
import { nextDayOfMonth, spellOut } from './spellOut'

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
  /** A date without its year is the nearest one and not the next. */
  nearest?: boolean
}

/** Letters. Whatever is longer is a text that was pasted, in which the parser would look for dates for minutes. */
export const LONGEST_LINE = 2000

const HALF_DAY = 12
/** Nobody makes an appointment for an earlier hour of the morning without saying so. */
const FIRST_MORNING_HOUR = 8
/** The earliest hour that each word means: the 8 of a "movie night" is the evening's, and its 2 the morning's. */
const earliestHours: [word: RegExp, hour: number][] = [
  [/\b(?:breakfast|morning|(?:wake|get) up)\b/i, 3],
  [/\b(?:brunch|lunch)\b/i, 8],
  [/\b(?:dinner|supper|afternoon|evening)\b/i, 12],
  [/\bnight\b/i, 17],
]
const dayOfMonth =
  /(?:(?<=(?<!month )\b(?:on|by|due|before|from) )(?:the )?|\bthe (?=\S+ at \d))(\d{1,2})(?:st|nd|rd|th)\b(?=\s*$|[,.]| at\b)/i

const [european, american] = [GB.clone(), casual.clone()]
for (const { parsers, refiners } of [european, american]) {
  refiners.push({ refine: (_, results) => results.map(onLocalClock) })
  parsers.push({ pattern: () => dayOfMonth, extract: readDayOfMonth })
  // It knows all other weekdays in short.
  parsers.push({
    pattern: () => /\btues\b/i,
    extract: ({ refDate }) => fieldsOf(addDays(refDate, (9 - refDate.getDay()) % 7)),
  })
}
// Whoever writes 24/12 still means a day with "Dec 24", and not the year 2024.
for (const parser of european.parsers) if ('shouldSkipYearLikeDate' in parser) parser.shouldSkipYearLikeDate = false

/** "In 3 days at 9" is 9 o'clock also when the clocks change until then: the parser would keep today's offset. */
function onLocalClock(result: ParsingResult): ParsingResult {
  for (const moment of [result.start, result.end]) {
    if (!moment?.isCertain('timezoneOffset')) moment?.delete('timezoneOffset')
  }
  return result
}

/** What names a day or a time, in the order of the text. This module is large: others import it when they need it. */
export function findDatePhrases(text: string, now: Date, options?: PhraseOptions): DatePhrase[] {
  if (text.length > LONGEST_LINE) return []
  const isEuropean = options?.date_format === 'EU'
  const parser = isEuropean ? european : american
  const spelled = spellOut(text, now, isEuropean)
  return parser.parse(spelled.text, now, { forwardDate: !options?.nearest }).flatMap(found => {
    const phrase = readPhrase(found)
    if (!phrase) return []
    const { from, to } = spelled.placeOf(found.index, found.text.length)
    const place = { index: from, text: text.slice(from, to) }
    const meant = whenMeant(inHalfOfDay({ ...phrase, ...place }, found, text, options), found, now, options)
    return phrase.namesDay && !found.end && /\bmidnight\b/i.test(found.text) ? atEndOfDay(meant) : meant
  })
}

/** What happens tells whether "at 8" is in the morning, or else the clock that somebody uses. */
function inHalfOfDay(phrase: DatePhrase, found: ParsedResult, text: string, options?: PhraseOptions): DatePhrase {
  if (!leavesHalfOfDayOpen(found)) return phrase
  const hour = found.start.get('hour') ?? 0
  const halves = earliestHours
    .filter(([word]) => word.test(text))
    .map(([, earliest]) => hour + HALF_DAY >= earliest && hour < earliest)
  const isClear = halves.length > 0 && halves.every(half => half === halves[0])
  const isLater = isClear ? halves[0] : options?.pm_bias && hour < FIRST_MORNING_HOUR
  return isLater ? inAfternoon(phrase, found) : phrase
}

function whenMeant(meant: DatePhrase, found: ParsedResult, now: Date, options?: PhraseOptions): DatePhrase {
  if (meant.isTimed && !meant.namesDay) return onNextDayWith(meant, now)
  if (isOfToday(meant, found, now)) return moveToDay(meant, now)
  return (options?.nearest && !isComingWeekday(found)) || meant.start >= startOfDay(now)
    ? meant
    : nextLike(meant, found)
}

/** "Friday at midnight" is the night that follows. */
function atEndOfDay(phrase: DatePhrase): DatePhrase {
  const midnight = startOfDay(addDays(phrase.start, 1))
  return { ...phrase, start: midnight, end: midnight }
}

function isComingWeekday({ start, text }: ParsedResult): boolean {
  return start.isCertain('weekday') && !start.isCertain('day') && !/\b(?:last|past|previous)\b/i.test(text)
}

/** From noon on, the parser takes the date of today for that of next year, and its weekday for that of next week. */
function isOfToday(phrase: DatePhrase, { start: said }: ParsedResult, now: Date): boolean {
  const { isTimed, start, text } = phrase
  if (isTimed && moveToDay(phrase, now).start < now) return false
  if (said.isCertain('day')) return !said.isCertain('year') && isSameDay(subYears(start, 1), now)
  return isSameDay(subDays(start, 7), now) && !/next/i.test(text)
}

/** The parser looks for ranges of time in the past, too. */
function nextLike(phrase: DatePhrase, { start }: ParsedResult): DatePhrase {
  if (start.isCertain('day')) return start.isCertain('year') ? phrase : moveToDay(phrase, addYears(phrase.start, 1))
  return start.isCertain('weekday') ? moveToDay(phrase, addDays(phrase.start, 7)) : phrase
}

/** The next one. "The 15th floor" is no day. */
function readDayOfMonth({ refDate }: { refDate: Date }, [, ordinal]: RegExpMatchArray) {
  const day = parseInt(ordinal ?? '')
  const date = nextDayOfMonth(day, refDate)
  return date ? fieldsOf(date) : null
}

function fieldsOf(date: Date): { day: number; month: number; year: number } {
  return { day: date.getDate(), month: date.getMonth() + 1, year: date.getFullYear() }
}

function readPhrase({ index, text, start, end }: ParsedResult): DatePhrase | null {
  const ends = end ? [start, end] : [start]
  const isCounted = /^in .*\bmonths?$/i.test(text)
  // "January at 10" is no moment.
  if (!isCounted && ends.some(moment => moment.isCertain('month') && !knowsDay(moment))) return null
  const place = { index, text, namesDay: isCounted || ends.some(knowsDay) }
  if (ends.every(moment => moment.isCertain('hour'))) {
    // Of "tomorrow 10pm to midnight" the parser takes the midnight before, and puts it first.
    const isTurned = end && start.get('hour') === 0 && / midnight$/i.test(text)
    const times = isTurned ? readTimeRange(end, start) : readTimeRange(start, end ?? start)
    return { ...place, isTimed: true, ...times }
  }
  if (!isCounted && !ends.every(knowsDay)) return null
  return { ...place, isTimed: false, start: startOfDay(start.date()), end: startOfDay((end ?? start).date()) }
}

function knowsDay(moment: ParsedComponents): boolean {
  return moment.isCertain('day') || moment.isCertain('weekday')
}

/** "3-5pm" begins in the afternoon, "11-1pm" in the morning; "9 to 5" ends in the afternoon. */
function readTimeRange(from: ParsedComponents, to: ParsedComponents): { start: Date; end: Date } {
  const [start, end] = [from.date(), to.date()]
  if (from === to || (knowsDay(to) && differenceInHours(end, start) >= 2 * HALF_DAY)) return { start, end }

  const hour = start.getHours()
  const sameDayEnd = set(start, { hours: end.getHours(), minutes: end.getMinutes() })
  const [isStartOpen, isEndOpen] = [from, to].map(moment => !moment.isCertain('meridiem'))
  if (isStartOpen && !isEndOpen && end.getHours() >= HALF_DAY) {
    const afternoon = set(start, { hours: (hour % HALF_DAY) + HALF_DAY })
    return { start: afternoon < sameDayEnd ? afternoon : set(start, { hours: hour % HALF_DAY }), end: sameDayEnd }
  }
  if (sameDayEnd > start) return { start, end: sameDayEnd }
  const isOverNoon = isEndOpen && hour <= HALF_DAY && end.getHours() > 0
  return { start, end: isOverNoon ? set(sameDayEnd, { hours: end.getHours() + HALF_DAY }) : addDays(sameDayEnd, 1) }
}

function leavesHalfOfDayOpen({ start, end, text }: ParsedResult): boolean {
  const hour = start.get('hour') ?? 0
  const isSaid =
    start.isCertain('meridiem') || end?.isCertain('meridiem') || /\b0\d[:.]\d\d|morning|\bin the\b/i.test(text)
  const isOverNoon = (end?.get('hour') ?? hour) < hour
  return start.isCertain('hour') && !isSaid && !isOverNoon && hour > 0 && hour < HALF_DAY
}

/** By the clock, which may be changed on that day: "at 2" is then the afternoon's 2, though the morning has none. */
function inAfternoon(phrase: DatePhrase, { start }: ParsedResult): DatePhrase {
  const hour = start.isCertain('timezoneOffset') ? null : start.get('hour')
  const later = set(phrase.start, { hours: (hour ?? phrase.start.getHours()) + HALF_DAY })
  return { ...phrase, start: later, end: phrase.end < later ? withLength(phrase, later) : phrase.end }
}

function onNextDayWith(phrase: DatePhrase, now: Date): DatePhrase {
  const today = moveToDay(phrase, now)
  return today.start < now ? moveToDay(phrase, addDays(now, 1)) : today
}

/** The time of day and the length stay. */
export function moveToDay(phrase: DatePhrase, day: Date): DatePhrase {
  const start = set(phrase.start, { year: day.getFullYear(), month: day.getMonth(), date: day.getDate() })
  return { ...phrase, start, end: withLength(phrase, start) }
}

function withLength({ isTimed, start, end }: DatePhrase, from: Date): Date {
  return isTimed ? new Date(+from + +end - +start) : addDays(from, differenceInCalendarDays(end, start))
}
