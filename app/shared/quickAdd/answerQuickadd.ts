import { format, isSameDay, isValid, parseISO, set } from 'date-fns'
import { toDayKey } from '../dates/days'
import type { DatePhrase } from './findDatePhrases'
import { endOf, findOccasion, type Place } from './findOccasion'
import type { QuickaddOptions, QuickaddReply } from './QuickAddResult'

/**
 * What the local assistant and the backend say about a typed line. Times are read and written as the asker's clock
 * shows them, whatever the time zone here is. It brings the large parser along: import it when it is needed.
 */
export function answerQuickadd({
  data,
  ts,
  ...options
}: { data: string; ts: string } & QuickaddOptions): QuickaddReply {
  const occasion = findOccasion(data, readClock(ts), options)
  const [place, elsewhere, ...others] = occasion?.places ?? []
  if (!occasion || !place || others.length) {
    const nothing = { date: '', start: '', end: '', rrule: '', parsed_text: '', parsed_elsewhere: '' }
    return { text: data, ...nothing, leaves_day_open: false }
  }
  return {
    text: without(elsewhere ? without(data, elsewhere) : data, place),
    ...datesOf(occasion.dates),
    rrule: occasion.rule,
    parsed_text: place.text.trim(),
    parsed_elsewhere: elsewhere?.text.trim() ?? '',
    leaves_day_open: !occasion.dates.namesDay,
  }
}

function readClock(ts: string): Date {
  const now = parseISO(ts.slice(0, 'yyyy-MM-ddTHH:mm:ss'.length))
  return isValid(now) ? now : new Date()
}

function without(text: string, place: Place): string {
  return `${text.slice(0, place.index).trimEnd()} ${text.slice(endOf(place)).trimStart()}`.trim()
}

function datesOf({ isTimed, start, end }: DatePhrase): Pick<QuickaddReply, 'date' | 'start' | 'end'> {
  const clock = (moment: Date) => format(moment, "yyyy-MM-dd'T'HH:mm:ss")
  if (isTimed) return { date: '', start: clock(start), end: clock(end) }
  if (isSameDay(start, end)) return { date: toDayKey(start), start: '', end: '' }
  return { date: '', start: clock(start), end: clock(set(end, { hours: 23, minutes: 59 })) }
}
