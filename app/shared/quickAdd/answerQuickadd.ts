import { format, isSameDay, isValid, parseISO, set, startOfDay } from 'date-fns'
import { toDayKey } from '../dates/days'
import { findDatePhrases, moveToDay, type DatePhrase } from './findDatePhrases'
import { findRepetition, type Repetition } from './findRepetition'
import { isDateMeant, isOrdinary } from './isDateMeant'
import type { QuickaddOptions, QuickaddReply } from './QuickAddResult'

const leadingWord =
  /\b(?:due (?:on |by )?|no later than |coming |before |after |on (?:the )?|by (?:the )?|at |from |the (?=$))$/i
const joiningWords = /^[\s,]*(?:(?:starting|beginning)(?: on| from)?|from|on(?: the)?|at)?\s*$/i
/** Between two dates of which one alone is not what was said. */
const listing = /^[\s,]*(?:and|or|&|\+|\/|in|from)?\s*$/i

/**
 * What the local assistant and the backend say about a typed line. Times are read and written as the asker's clock
 * shows them, whatever the time zone here is. It brings the large parser along: import it when it is needed.
 */
export function answerQuickadd({
  data,
  ts,
  ...options
}: { data: string; ts: string } & QuickaddOptions): QuickaddReply {
  const now = readClock(ts)
  const repetition = findRepetition(data)
  const rest = repetition ? blankOut(data, repetition) : data
  const phrases = findDatePhrases(rest, now, options)
  const phrase = repetition
    ? withRepetition(data, repetition, phrases, now)
    : phrases.findLast((found, index) => isDateMeant(data, found) && !isListed(data, phrases, index))
  if (!phrase) return { text: data, date: '', start: '', end: '', rrule: '', parsed_text: '' }

  const before = data.slice(0, phrase.index).replace(leadingWord, '')
  // Of "friday: call Ann", nothing is left before the text.
  const [mark = ''] = (!before && /^ ?[:,–-](?= )/.exec(data.slice(endOf(phrase)))) || []
  const end = endOf(phrase) + mark.length
  return {
    text: `${before.trimEnd()} ${data.slice(end).trimStart()}`.trim(),
    ...datesOf(phrase),
    rrule: repetition?.ruleFrom(phrase.start) ?? '',
    parsed_text: data.slice(before.length, end).trim(),
  }
}

function readClock(ts: string): Date {
  const now = parseISO(ts.slice(0, 'yyyy-MM-ddTHH:mm:ss'.length))
  return isValid(now) ? now : new Date()
}

/** Something that is no blank, or the dates before and behind it would be read as one. */
function blankOut(text: string, { index, text: { length } }: Repetition): string {
  const rest = text.slice(0, index) + '|'.repeat(length) + text.slice(index + length)
  // "At 9 starting Jan 5" is one moment.
  return rest.replace(/\b(?:starting|beginning)(?: on| from)?\b/gi, words => 'on'.padEnd(words.length))
}

const endOf = (words: { index: number; text: string }) => words.index + words.text.length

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

/** A date right beside the repetition tells when it begins, and at what time. */
function withRepetition(text: string, repetition: Repetition, phrases: DatePhrase[], now: Date): DatePhrase {
  const beside = phrases.findLast(phrase => {
    if (isOrdinary(phrase)) return false
    const [first, second] = phrase.index < repetition.index ? [phrase, repetition] : [repetition, phrase]
    return joiningWords.test(text.slice(endOf(first), second.index))
  })
  const today = startOfDay(now)
  const dates = beside ?? { ...repetition, isTimed: false, namesDay: false, start: today, end: today }
  const index = Math.min(dates.index, repetition.index)
  const words = text.slice(index, Math.max(endOf(dates), endOf(repetition)))
  return { ...moveToDay(dates, repetition.firstDayFrom(dates.start)), index, text: words }
}

function datesOf({ isTimed, start, end }: DatePhrase): Pick<QuickaddReply, 'date' | 'start' | 'end'> {
  const clock = (moment: Date) => format(moment, "yyyy-MM-dd'T'HH:mm:ss")
  if (isTimed) return { date: '', start: clock(start), end: clock(end) }
  if (isSameDay(start, end)) return { date: toDayKey(start), start: '', end: '' }
  return { date: '', start: clock(start), end: clock(set(end, { hours: 23, minutes: 59 })) }
}
