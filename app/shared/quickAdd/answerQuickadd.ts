import { format, isSameDay, isValid, parseISO, set } from 'date-fns'
import { toDayKey } from '../dates/days'
import { findOccasion, LONGEST_LINE, type Occasion } from './findOccasion'
import { endOf, findPhrases, namesDay, namesHour } from './findPhrases'
import { findTimeWords } from './findTimeWords'
import { hasCompany, isAmount, tellsTime } from './isMeant'
import { namesOtherDay, namesOtherToday } from './otherLanguages'
import type { QuickaddOptions, QuickaddReply } from './QuickAddResult'
import type { Place } from './TimeWords'

/**
 * What the local assistant, the backend and the built-in parser say about a typed line. Times are read and written as the
 * asker's clock shows them, whatever the time zone here is.
 */
export function answerQuickadd(question: { data: string; ts: string } & QuickaddOptions): QuickaddReply {
  const { data, ts, ...options } = question
  const now = readClock(ts)
  const found = data.length > LONGEST_LINE ? [] : findPhrases(data, findTimeWords(data, now, options))
  const phrases = found.filter(phrase => hasCompany(data, phrase, found))
  const telling = phrases.filter(phrase => tellsTime(data, phrase))
  // "1/12 dentist 2:30pm" and "dentiste 12/1 à 9h".
  const isTimed = telling.some(namesHour) || /\dh/.test(data)
  const hasFigures = isTimed && found.some(phrase => /^\d+\//.test(phrase.text) && !isAmount(data, phrase))
  const hasDay = hasFigures || telling.some(namesDay) || namesOtherDay(data) || namesOtherToday(data)
  const occasion = findOccasion(data, phrases, now, options)
  const places = occasion?.places ?? []
  const [parsed_text = '', parsed_elsewhere = ''] = places.map(({ text }) => text.trim())
  return {
    text: places.reduceRight(without, data),
    ...(occasion ? datesOf(occasion) : { date: '', start: '', end: '' }),
    rrule: occasion?.rule ?? '',
    parsed_text,
    parsed_elsewhere,
    parsed_at: places.map(({ index, text }) => index + text.search(/\S/)),
    leaves_day_open: telling.length > 0 && !hasDay,
    names_day: hasDay,
  }
}

function readClock(ts: string): Date {
  const now = parseISO(ts.slice(0, 'yyyy-MM-ddTHH:mm:ss'.length))
  return isValid(now) ? now : new Date()
}

function without(text: string, place: Place): string {
  return `${text.slice(0, place.index).trimEnd()}${text.slice(endOf(place))}`.trim()
}

function datesOf({ isTimed, start, end }: Occasion): Pick<QuickaddReply, 'date' | 'start' | 'end'> {
  const clock = (moment: Date) => format(moment, "yyyy-MM-dd'T'HH:mm:ss")
  if (isTimed) return { date: '', start: clock(start), end: clock(end) }
  if (isSameDay(start, end)) return { date: toDayKey(start), start: '', end: '' }
  return { date: '', start: clock(start), end: clock(set(end, { hours: 23, minutes: 59 })) }
}
