import { addDays, set, startOfDay } from 'date-fns'
import { sortBy } from 'lodash-es'
import { findDatePhrases, LONGEST_LINE, moveToDay, type DatePhrase } from './findDatePhrases'
import { findRepetition, type Repetition } from './findRepetition'
import { isDateMeant, isOrdinary, mayBeDate, mayNameDay } from './isDateMeant'
import type { QuickaddOptions } from './QuickAddResult'

/** Words of a text. */
export interface Place {
  index: number
  text: string
}

/** When something takes place. */
export interface Occasion {
  dates: DatePhrase
  /** All the words that say so: in "tomorrow call Ann at 5" they stand in two places. */
  places: Place[]
  rule: string
}

const leadingWord =
  /\b(?:due (?:on |by )?|no later than |coming |before |after |on (?:the )?|by (?:the )?|at |from |the (?=$))$/i
/** Of "slides for friday", "slides" is left. */
const lastLeadingWord = new RegExp(`${leadingWord.source}|\\bfor $`, 'i')
const joiningWords = /^[\s,]*(?:(?:(?:starting|beginning)(?: on| from)?|from|on(?: the)?|at|by)\s*)?$/i
/** Between two dates of which one alone is not what was said. */
const listing = /^[\s,]*(?:(?:and|or|&|\+|\/|in|from|to)\s*)?$/i
/** "Bake at 5 for friday" is done earlier. */
const aim = /\b(?:about|for|re|regarding|of|with|to|from) $/i

/** "Every day except sunday" and "every week until may" say more than a rule can hold that is typed here. */
const limitedRepetition =
  /\b(?:every|each|daily|weekly|fortnightly|monthly|quarterly|yearly|annually|\w+days)\b.* (?:except|excluding|but not|(?:until|till) (?!\d{1,2}(?:[:.]\d\d)?(?: ?[ap]\.?m)?(?:\s*$|[,.]))|for (?:the (?:next )?)?(?:\d+|an?|one|two|three|four|five|six) (?:day|week|month|year|time)s?)\b/i

export const endOf = (place: Place) => place.index + place.text.length

/** What a typed line says of its time. Where it can be read in two ways, it says nothing. */
export function findOccasion(text: string, now: Date, options: QuickaddOptions): Occasion | null {
  if (text.length > LONGEST_LINE || limitedRepetition.test(text)) return null
  const repetition = findRepetition(text)
  // "At 9 starting Jan 5" is one moment.
  const rest = repetition
    ? blankOut(text, repetition.places).replace(/\b(?:starting|beginning)(?: on| from)?\b/gi, words =>
        'on'.padEnd(words.length),
      )
    : text
  const phrases = findDatePhrases(rest, now, options)
  const found = repetition
    ? withRepetition(text, repetition, phrases, now, options)
    : withLooseHour(text, phrases, now, options)
  return found && { ...found, places: withTheirWords(text, found.places) }
}

/** With something that is no blank, or the dates before and behind it would be read as one. */
function blankOut(text: string, places: Place[]): string {
  return places.reduce((rest, place) => {
    return rest.slice(0, place.index) + '|'.repeat(place.text.length) + rest.slice(endOf(place))
  }, text)
}

/**
 * The last date of a text. In "tomorrow call Ann at 5" the hour is that of the day, wherever this stands. When the text
 * has several days, or one that may only describe something, nobody can tell.
 */
function withLooseHour(text: string, phrases: DatePhrase[], now: Date, options: QuickaddOptions): Occasion | null {
  const meant = phrases.filter((phrase, index) => isDateMeant(text, phrase) && !isListed(text, phrases, index))
  const last = meant.at(-1)
  const [hour, ...otherHours] = meant.filter(isLooseHour)
  const [day, ...otherDays] = phrases.filter(phrase => phrase.namesDay && mayBeDate(text, phrase))
  const isOnlyHour = !day && !otherHours.length && last && !mayNameDay(blankOut(text, [last]))
  if (last && (!hour || isOnlyHour)) return { dates: last, places: [last], rule: '' }
  if (!hour || !day || otherHours.length || otherDays.length || !meant.includes(day) || !isWholeDay(text, day))
    return null
  const dates = joined(day, hour, now, options)
  return dates && { dates, places: [day, hour], rule: '' }
}

function isLooseHour({ isTimed, namesDay }: DatePhrase): boolean {
  return isTimed && !namesDay
}

/** One on which something else can take place. */
function isWholeDay(text: string, { index, isTimed, start, end }: DatePhrase): boolean {
  return !isTimed && +start === +end && !aim.test(text.slice(0, index))
}

/** The first hour that "tonight" can mean. */
const EVENING = 16
const partOfDay = /night|evening|morning|afternoon/i

/** "Tonight" and "at 9" are the evening's 9, as if they stood side by side. */
function joined(day: DatePhrase, hour: DatePhrase, now: Date, options: QuickaddOptions): DatePhrase | null {
  if (!partOfDay.test(day.text + hour.text)) return { ...moveToDay(hour, day.start), namesDay: true }
  const [both, ...others] = findDatePhrases(`${day.text} ${hour.text}`, now, options)
  const isClear = both?.isTimed && both.namesDay && !others.length
  return isClear && !(/night|evening/i.test(day.text) && both.start < set(day.start, { hours: EVENING })) ? both : null
}

/** "Mon, wed and fri" is more than a friday, and "friday in a week" another one. */
function isListed(text: string, phrases: DatePhrase[], index: number): boolean {
  const isBeside = (other: DatePhrase | undefined, between: [DatePhrase | undefined, DatePhrase | undefined]) => {
    const [first, second] = between
    if (!other || !first || !second || (isOrdinary(other) && !/^(?:sat|sun|wed)$/i.test(other.text))) return false
    return listing.test(text.slice(endOf(first), second.index))
  }
  const [before, phrase, after] = [phrases[index - 1], phrases[index], phrases[index + 1]]
  return isBeside(before, [before, phrase]) || isBeside(after, [phrase, after])
}

/**
 * A date tells when the repetition begins, and at what time. "Every year", "month" or "week" alone begins today. A day
 * that is named but not understood is another one.
 */
function withRepetition(
  text: string,
  repetition: Repetition,
  phrases: DatePhrase[],
  now: Date,
  options: QuickaddOptions,
): Occasion | null {
  const isBeside = (phrase: DatePhrase) =>
    !isOrdinary(phrase) && repetition.places.some(place => touch(text, phrase, place))
  const [hour, ...otherHours] = phrases.filter(
    phrase => isLooseHour(phrase) && (isBeside(phrase) || isDateMeant(text, phrase)),
  )
  const [day, ...otherDays] = phrases.filter(
    phrase => phrase.namesDay && (isBeside(phrase) || (repetition.needsDay && mayBeDate(text, phrase))),
  )
  if (otherHours.length || otherDays.length) return null
  if (day && !isBeside(day) && !(isDateMeant(text, day) && isWholeDay(text, day))) return null

  const places = [...repetition.places, ...[day, hour].filter(phrase => phrase !== undefined)]
  if (repetition.isByDate && mayNameDay(blankOut(text, places))) return null
  const today = startOfDay(now)
  // "Every friday evening call Ann at 9": any evening tells which 9 that is.
  const evening = hour && { ...hour, text: `tomorrow ${repetition.partOfDay}`, start: addDays(today, 1) }
  const time = evening && repetition.partOfDay ? joined(evening, hour, now, options) : hour
  if (time === null) return null
  const from = time ?? day ?? { index: 0, text: '', isTimed: false, namesDay: false, start: today, end: today }
  const namesDay = Boolean(day) || repetition.namesDay
  const dates = { ...moveToDay(from, repetition.firstDayFrom((day ?? from).start)), namesDay }
  return { dates, places, rule: repetition.ruleFrom(dates.start) }
}

/** Whether only a word like "on" stands between them. */
function touch(text: string, one: Place, other: Place): boolean {
  const [first, second] = one.index < other.index ? [one, other] : [other, one]
  return joiningWords.test(text.slice(endOf(first), second.index))
}

/** In the order of the text, with "on" and "by" before them. Those that touch become one. */
function withTheirWords(text: string, places: Place[]): Place[] {
  const joint: Place[] = []
  for (const place of sortBy(places, 'index')) {
    const last = joint.at(-1)
    if (last && touch(text, last, place)) last.text = text.slice(last.index, endOf(place))
    else joint.push({ index: place.index, text: place.text })
  }
  return joint.map(place => {
    const isLast = !text.slice(endOf(place)).trim()
    const before = text.slice(0, place.index).replace(isLast ? lastLeadingWord : leadingWord, '')
    // Of "friday: call Ann", nothing is left before the text.
    const [mark = ''] = (!before && /^ ?[:,–-](?= )/.exec(text.slice(endOf(place)))) || []
    return { index: before.length, text: text.slice(before.length, endOf(place) + mark.length) }
  })
}
