import { addDays, differenceInCalendarDays, isSameDay, set, startOfDay, subYears } from 'date-fns'
import { maxBy, minBy, omit } from 'lodash-es'
import { parseDayKey } from '../dates/days'
import { possibleHours, type Hours } from './possibleHours'
import { dayCodes, months, onDay } from './dayForms'
import { endOf, findPhrases, namesDay, repeats, type Phrase } from './findPhrases'
import { isBare, isMeant, isUnsettled } from './isMeant'
import { namesOtherDay, namesOtherToday, otherLeadingWords } from './otherLanguages'
import type { QuickaddOptions } from './QuickAddResult'
import { units, type Meaning, type Place, type TimeWords } from './TimeWords'

/** Letters. Whatever is longer was pasted. */
export const LONGEST_LINE = 2000
/**
 * Days. Whoever writes about "14 February" so soon after it means the one that is over, and "12/18" alone is a date only so
 * soon before it: "drill bit 5/16" is a size.
 */
const NEAR = 60

/** When something takes place. */
export interface Occasion {
  isTimed: boolean
  start: Date
  /** Of whole days the last one. Without a span it is the start. */
  end: Date
  rule: string
  /** All the words that say so: in "tomorrow call Ann at 5" they stand in two places. */
  places: Place[]
}

const rank = ({ comes = 'day' }: Meaning) => units.indexOf(comes)

/** What a typed line says of its time. Where it can be read in two ways, it says nothing. */
export function findOccasion(text: string, phrases: Phrase[], now: Date, options: QuickaddOptions): Occasion | null {
  if (/\?\s*$/.test(text) || phrases.some(phrase => isUnsettled(text, phrase))) return null

  const meant = phrases.filter(phrase => isMeant(text, phrase))
  const [first, second] = meant
  if (!first || meant.length > 2) return null
  // "Fix friday report at 5": that may be on friday.
  if ((second || !namesDay(first)) && phrases.length > meant.length) return null
  if (!second && !namesDay(first) && !repeats(first) && mayNameDay(text, first)) return null

  const occasion = readOccasion(meant, text, now, options)
  const isFar = occasion && differenceInCalendarDays(occasion.start, now) > NEAR
  return isFar && meant.some(phrase => isBare(text, phrase)) ? null : occasion
}

const dayWords = new RegExp(
  [
    '\\b(?:\\w*(?<!birth|holi)day|week|month)s?\\b',
    '\\b(?:(?:mon|tues|wednes|thurs|fri|satur|sun)[day]{2,}|t[om]{2,}[orw]{3,})\\b',
    '\\d(?:st|nd|rd|th)\\b|\\d[./]\\d|\\d\\. \\w|\\bon \\d',
    `\\d\\W?${months}\\b|\\b${months}\\W{0,2}[\\d|]`,
  ].join('|'),
  'i',
)

/** An hour alone would be today's: not beside "firday", "Freitag", "m/w" or "6.4", nor in "febuary 3 9:30". */
function mayNameDay(text: string, hour: Phrase): boolean {
  const before = text.slice(0, hour.index)
  if (/(?:\d|\b(?:[MTWFmtwf]|[Tt][hu])\.?),? $/.test(before) && /^\d/.test(hour.text)) return true
  return dayWords.test(`${before}|${text.slice(endOf(hour))}`) || namesOtherDay(text)
}

function readOccasion(phrases: Phrase[], text: string, now: Date, options: QuickaddOptions): Occasion | null {
  const words = phrases.flatMap(phrase => phrase.words)
  const [clocks = [], ...otherClocks] = words.flatMap(({ clocks }) => (clocks ? [clocks] : []))
  const [every, ...otherRules] = words.flatMap(({ every }) => every ?? [])
  const days: Meaning[] = words.filter(({ fits }) => fits)
  const ends = days.find(({ ends }) => ends)?.ends
  if (otherClocks.length || otherRules.length || (ends && (clocks.length || every))) return null
  if (!days.length && !every) {
    if (!clocks.length || words.some(({ needs }) => needs === 'day')) return null
    if (options.day && !namesOtherToday(text)) days.push(onDay(parseDayKey(options.day)))
  }

  const isNext = !every && days.every(({ day }) => day && isSameDay(day, now))
  const [early, late] = possibleHours(clocks, text, isNext)
  const today = startOfDay(now)
  if (late && !isNext && options.pm_bias) {
    // On a sunday at 20:00 both sevens of "sunday 7" are over.
    const from = onClock(today, late.from) < now ? addDays(today, 1) : now
    return readOccasion(withoutHours(words, text), text, from, options)
  }

  const isAhead = (hours: Hours | undefined) => hours && onClock(today, hours.from) >= now
  const time = isNext && isAhead(late) && !isAhead(early) ? late : early
  const named = maxBy(days, rank)
  const findDay = (from: Date) => {
    const day = named?.day ?? nextDay(from, named?.fits ?? (() => true))
    return day && days.every(({ fits }) => fits!(day)) ? day : null
  }
  const isOver = (day: Date | null) => day && (time ? onClock(day, time.from) < now : day < today)
  const coming = findDay(today)
  const day = isOver(coming) ? findDay(addDays(today, 1)) : coming
  if (!day || isOver(day)) return null
  if (!every && named?.comes === 'year' && differenceInCalendarDays(now, subYears(day, 1)) <= NEAR) return null

  const rule = every ? ruleFrom(day, every, days) : ''
  if (rule === null) return null
  const lasts = words.find(({ lasts }) => lasts)?.lasts ?? 0
  const [start, end] = time
    ? [onClock(day, time.from), onClock(day, time.to + lasts)]
    : [day, ends ? nextDay(day, ends) : day]
  const places = phrases.map(phrase => withLeadingWords(text, phrase))
  return end && { isTimed: Boolean(time), start, end, rule, places }
}

/** "Friday at 7" tells only the day to whoever has a clock of twelve hours, and "at 7" stays. */
function withoutHours(words: TimeWords[], text: string): Phrase[] {
  const others = words.filter(({ clocks, lasts }) => !clocks && !lasts).map(word => omit(word, 'needs'))
  return findPhrases(text, others)
}

/** 29 February comes within eight years. */
function nextDay(from: Date, fits: (day: Date) => boolean): Date | null {
  for (let count = 0; count < 8 * 366; count++) {
    const day = addDays(from, count)
    if (fits(day)) return day
  }
  return null
}

/** As the clock then shows it, also where it is changed on that day. */
function onClock(day: Date, minutes: number): Date {
  return set(day, { hours: Math.floor(minutes / 60), minutes: minutes % 60 })
}

/** Written as the date picker writes its choices, so that it knows them again. */
function ruleFrom(start: Date, { unit, interval }: NonNullable<TimeWords['every']>, days: Meaning[]): string | null {
  const period = unit ?? minBy(days, rank)?.comes ?? 'once'
  // "Every month on friday" is no rule, and "every year on the first friday in june" none that is known here.
  const isRule = ({ comes = 'day' }: Meaning) =>
    period === 'year' ? comes === 'year' : units.indexOf(comes) >= units.indexOf(period)
  if (period === 'once' || !days.every(isRule)) return null
  const [frequency, own] = {
    day: ['DAILY', ''],
    week: ['WEEKLY', `BYDAY=${dayCodes[start.getDay()]}`],
    month: ['MONTHLY', `BYMONTHDAY=${start.getDate()}`],
    year: ['YEARLY', `BYMONTH=${start.getMonth() + 1};BYMONTHDAY=${start.getDate()}`],
  }[period] as [string, string]
  const said = days.find(({ comes, rule }) => comes === period && rule)?.rule ?? own
  return [`RRULE:FREQ=${frequency}`, said, interval > 1 && `INTERVAL=${interval}`].filter(Boolean).join(';')
}

const leadingWords = /(?:\b(?:due|on|by|before|at|from|for|starting|no later than|the)\s+)+$/i

/** With "on" and "by" before them, and with the mark that would be left over. */
function withLeadingWords(text: string, phrase: Phrase): Place {
  const isFigures = /^[\d:./h –-]+$/.test(phrase.text)
  const said = text.slice(0, phrase.index)
  const before = (isFigures ? said.replace(otherLeadingWords, '') : said).replace(leadingWords, '')
  const after = text.slice(endOf(phrase))
  const [markBehind = ''] = (before.trim() ? null : /^ ?[:,–-](?= )/.exec(after)) ?? []
  const isLast = /^\s*(?:$|[,.;:!)])/.test(after)
  const index = (isLast ? before.replace(/(?:[,:]| [–-]+)\s*$/, '') : before).length
  return { index, text: text.slice(index, endOf(phrase)) + markBehind }
}
