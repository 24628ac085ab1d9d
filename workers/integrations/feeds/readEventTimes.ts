import { formatInstanceDate } from '@/shared/dates/recurrence'
import { EventSeries } from '@/shared/dates/recurrence/EventSeries'
import { deserializeTaskDateObject } from '@/shared/dates/dateObjects'
import { parseRule } from '@/shared/dates/recurrence/readRule'
import { localTimeZone } from '@/shared/dates/timeZones'
import type { StoredDateObject } from '@/shared/records'
import { writtenValueOf, type FeedComponent } from './FeedComponent'
import type { FeedZones } from './FeedZones'
import { readTime, readTimes, timeText, type WrittenTime } from './WrittenTime'

const DAY = 86_400_000
/**
 * Days. The days of a series that ends after a number of times can only be counted from its start. A long one is
 * therefore given its last day instead.
 */
const LONGEST_COUNTED = 3650
const MOST_LISTED = 5000

export interface EventTimes {
  start: StoredDateObject
  end: StoredDateObject
  recurrence: string[] | null
}

/** When an event is, and when again. Null when it has no start. */
export function readEventTimes(event: FeedComponent, zones: FeedZones): EventTimes | null {
  const [written] = readTimes(event.first('dtstart'))
  if (!written) return null
  const isMarkedAllDay = event.text('x-microsoft-cdo-alldayevent') === 'TRUE' && written.clock % DAY === 0
  const first = { ...written, isDate: written.isDate || isMarkedAllDay }

  const recurs = Boolean(event.first('rrule') ?? event.first('rdate')) && !event.first('recurrence-id')
  // A series goes by the clock of the place where it was made, also when clocks change.
  const timeZone = (recurs && !first.isDate && zones.zoneOf(first)) || localTimeZone()
  const start = { ...toDateObject(first, zones), timeZone }
  const end = { ...(first.isDate ? endOfDays(event, first) : endOfHours(event, first, zones)), timeZone }
  return { start, end, recurrence: recurs ? getRecurrence(event, first, start, zones) : null }
}

export function toDateObject(time: WrittenTime, zones: FeedZones): StoredDateObject {
  return time.isDate
    ? { date: timeText(time), dateTime: null }
    : { date: null, dateTime: zones.momentOf(time).toISOString() }
}

function endOfDays(event: FeedComponent, start: WrittenTime): StoredDateObject {
  const end = readTimes(event.first('dtend'))[0]?.clock ?? start.clock + durationOf(event).days * DAY
  return { date: timeText({ ...start, clock: Math.max(end, start.clock + DAY) }), dateTime: null }
}

/** The days of a duration are days of the calendar, of which some have 23 or 25 hours. Its hours are exact. */
function endOfHours(event: FeedComponent, start: WrittenTime, zones: FeedZones): StoredDateObject {
  const [written] = readTimes(event.first('dtend'))
  const { days, milliseconds } = durationOf(event)
  const end = written
    ? zones.momentOf({ ...written, zone: written.zone ?? start.zone }).getTime()
    : zones.momentOf({ ...start, clock: start.clock + days * DAY }).getTime() + milliseconds
  return { date: null, dateTime: new Date(Math.max(end, zones.momentOf(start).getTime())).toISOString() }
}

function durationOf(event: FeedComponent): { days: number; milliseconds: number } {
  const text = event.text('duration') ?? ''
  const count = (unit: string) => Number(new RegExp(`(\\d{1,6})${unit}`).exec(text)?.[1] ?? 0)
  return { days: 7 * count('W') + count('D'), milliseconds: ((count('H') * 60 + count('M')) * 60 + count('S')) * 1000 }
}

/** The rule first, then the days taken out and those put in, as dates or in UTC. */
function getRecurrence(
  event: FeedComponent,
  first: WrittenTime,
  start: StoredDateObject,
  zones: FeedZones,
): string[] | null {
  function listed(name: string, times: WrittenTime[]): string[] {
    const texts = times.slice(-MOST_LISTED).map(time => {
      const isDate = first.isDate || time.isDate
      const date = toDateObject({ ...time, isDate, zone: time.zone ?? first.zone }, zones)
      return formatInstanceDate(deserializeTaskDateObject(date))
    })
    return texts.length > 0 ? [`${name}${first.isDate ? ';VALUE=DATE' : ''}:${texts.sort().join(',')}`] : []
  }

  const added = event.all('rdate').flatMap(readTimes)
  let rule = ruleOf(event, first)
  const series = rule && EventSeries.of({ start: deserializeTaskDateObject(start), recurrence: [rule] })
  if (rule && series && series.days) {
    const { firstDay, days } = series
    const { lastDay, count } = days
    // The first day of a series always counts, even if the rule does not name it. It is then added by itself.
    if (lastDay >= firstDay && days.between(firstDay, firstDay).length === 0) {
      added.push(first)
      rule = count === 1 ? null : rule.replace(/(?<=COUNT=)\d+/, String(count - 1))
    }
    if (rule && count && lastDay - firstDay > LONGEST_COUNTED) {
      const until = timeText({ ...first, clock: lastDay * DAY, isDate: true }).replaceAll('-', '')
      rule = rule.replace(/;UNTIL=\w+/, '').replace(/COUNT=\d+/, `UNTIL=${until}`)
    }
  }
  if (!rule && added.length === 0) return null
  return [
    ...(rule ? [rule] : []),
    ...listed('EXDATE', event.all('exdate').flatMap(readTimes)),
    ...listed('RDATE', added),
  ]
}

function ruleOf(event: FeedComponent, first: WrittenTime): string | null {
  const [text] = event.all('rrule').map(property => writtenValueOf(property).toUpperCase())
  if (!text || !parseRule(text)) return null
  const isOfOutlook = first.isDate && event.first('x-microsoft-cdo-alldayevent')
  return `RRULE:${isOfOutlook ? text.replace(/(?<=UNTIL=)\d{8}T\d{4}00Z/, nearestDay) : text}`
}

/**
 * Outlook ends a series of whole days with the local midnight of its last day, written in UTC. That can be a moment of
 * the day before.
 */
function nearestDay(moment: string): string {
  const time = readTime(moment)
  return time ? timeText({ ...time, clock: time.clock + DAY / 2, isDate: true }).replaceAll('-', '') : moment
}
