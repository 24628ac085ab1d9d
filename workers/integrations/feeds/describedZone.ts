import { utcDayNumber } from '@/shared/dates/recurrence/dayNumbers'
import { readRule } from '@/shared/dates/recurrence/readRule'
import { RecurringDays } from '@/shared/dates/recurrence/RecurringDays'
import { zoneOffset } from '@/shared/dates/timeZones'
import { writtenValueOf, type FeedComponent } from './FeedComponent'
import { feedZoneTable } from './feedZoneTable'
import { readTimes } from './WrittenTime'

const DAY = 86_400_000
/** A zone has changed its rules a few dozen times at most. */
const MOST_OBSERVANCES = 100

interface Observance {
  /** Minutes ahead of UTC. */
  offset: number
  /** The last day on which clocks were set to this offset, counted back from the given day. */
  lastOnset: (day: number) => number
}

/**
 * A feed can describe a time zone of its own. This finds a known zone whose clocks go alike in the year from now. It is
 * needed since days of a series are worked out long after the feed was read, when only the name of the zone is known.
 */
export function describedZone(description: FeedComponent): string | null {
  const observances = description.children.slice(-MOST_OBSERVANCES).flatMap(child => readObservance(child) ?? [])
  if (observances.length === 0) return null

  const today = utcDayNumber(new Date())
  // Each Wednesday of the year is compared, since clocks are changed at weekends. Day 0, the first of January 1970, was
  // a Thursday.
  const wednesdays = Array.from({ length: 53 }, (_, week) => today - (today % 7) - 1 + 7 * week)
  const offsets = wednesdays.map(day => offsetOn(observances, day))
  const goesAlike = (zone: string) =>
    wednesdays.every((day, index) => zoneOffset(zone, new Date((day + 0.5) * DAY)) === offsets[index])
  const fixed = fixedZone(offsets[0] ?? 0)
  return goesAlike(fixed) ? fixed : ([...feedZoneTable.values()].find(goesAlike) ?? fixed)
}

/** Such as "+05:30". */
export function fixedZone(offset: number): string {
  const twoDigits = (value: number) => String(Math.floor(value)).padStart(2, '0')
  return `${offset < 0 ? '-' : '+'}${twoDigits(Math.abs(offset) / 60)}:${twoDigits(Math.abs(offset) % 60)}`
}

/** Minutes of "+0100", "-05:00" or "+1". */
export function readOffset(text: string): number | null {
  const [, sign, hours, minutes = 0] = /([+-])(\d\d?)[:.]?(\d\d)?/.exec(text) ?? []
  return sign && Number(hours) < 24 ? (sign === '-' ? -1 : 1) * (Number(hours) * 60 + Number(minutes)) : null
}

function offsetOn(observances: Observance[], day: number): number {
  const onsets = observances.map(({ lastOnset }) => lastOnset(day))
  return observances[onsets.indexOf(Math.max(...onsets))]?.offset ?? 0
}

function readObservance(component: FeedComponent): Observance | null {
  const offset = readOffset(component.text('tzoffsetto') ?? '')
  const listed = [...component.all('dtstart'), ...component.all('rdate')].flatMap(readTimes)
  const days = listed.slice(0, MOST_OBSERVANCES).map(({ clock }) => Math.floor(clock / DAY))
  if (offset === null || days[0] === undefined) return null

  const lines = component.all('rrule').map(property => `RRULE:${writtenValueOf(property)}`)
  const rule = readRule(lines, true)
  // Some begin in the year 1601, and a rule that never comes true would be followed all the way back.
  const recent = Math.max(days[0], utcDayNumber(new Date()) - 2 * 366)
  const yearly = rule?.frequency === 'yearly' ? new RecurringDays(rule, recent) : null
  return {
    offset,
    lastOnset: day => Math.max(yearly?.previous(day) ?? -Infinity, ...days.filter(onset => onset <= day)),
  }
}
