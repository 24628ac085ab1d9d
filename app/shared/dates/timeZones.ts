import { TZDate, tzOffset } from '@date-fns/tz'
import { endOfDay, startOfDay } from 'date-fns'

let known = { timeZone: '', until: 0 }

/** The IANA name of the device's time zone. A device may travel, but asking for it each time takes too long. */
export function localTimeZone(): string {
  return Date.now() > known.until ? readTimeZone() : known.timeZone
}

/** The same, as it is at this moment. */
export function readTimeZone(): string {
  known = { timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone, until: Date.now() + 60_000 }
  return known.timeZone
}

const MINUTE = 60_000
const DAY = 86_400_000
const knownZones = new Map<string, boolean>()

/** An IANA name, or a fixed distance from UTC such as "+05:30". Files and feeds may name anything. */
export function isKnownZone(timeZone: string | null | undefined): timeZone is string {
  if (!timeZone) return false
  if (!knownZones.has(timeZone)) knownZones.set(timeZone, fixedOffset(timeZone) !== null || hasRules(timeZone))
  return knownZones.get(timeZone) === true
}

function hasRules(timeZone: string): boolean {
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone }))
  } catch {
    return false
  }
}

function fixedOffset(timeZone: string): number | null {
  const [, sign, hours, minutes] = /^([+-])(\d\d):(\d\d)$/.exec(timeZone) ?? []
  return sign ? (sign === '-' ? -1 : 1) * (Number(hours) * 60 + Number(minutes)) : null
}

/** The minutes by which a zone is ahead of UTC at a moment. Without a zone the device's is meant, here and below. */
export function zoneOffset(timeZone: string | null, moment: Date): number {
  if (!timeZone || timeZone === localTimeZone()) return -moment.getTimezoneOffset() || 0
  return timeZone === 'UTC' ? 0 : (fixedOffset(timeZone) ?? tzOffset(timeZone, moment))
}

/** What a clock in the zone shows at a moment, in milliseconds as if that were UTC. */
export function clockInZone(moment: Date, timeZone: string | null): number {
  return moment.getTime() + zoneOffset(timeZone, moment) * MINUTE
}

/**
 * The moment at which a clock in the zone shows that. A time that comes twice means the first; one that is skipped is
 * read as if the clock had not been put forward yet.
 */
export function momentInZone(clock: number, timeZone: string | null): Date {
  const asOf = (moment: number) => new Date(clock - zoneOffset(timeZone, new Date(moment)) * MINUTE)
  const earlier = asOf(clock - DAY)
  if (clockInZone(earlier, timeZone) === clock) return earlier
  const later = asOf(clock + DAY)
  return clockInZone(later, timeZone) === clock ? later : earlier
}

/** The moment at which the day that contains `date` begins in that zone. */
export function startOfDayInTimeZone(date: Date, timeZone: string): Date {
  if (timeZone === localTimeZone()) return startOfDay(date)
  return new Date(startOfDay(new TZDate(date, timeZone)).getTime())
}

export function endOfDayInTimeZone(date: Date, timeZone: string): Date {
  if (timeZone === localTimeZone()) return endOfDay(date)
  return new Date(endOfDay(new TZDate(date, timeZone)).getTime())
}

/** Reads the fields of `date` as a clock in the first zone and shows what a clock in the second has then. */
export function convertBetweenTimeZones(date: Date, from: string, to: string): Date {
  const moment = new TZDate(...clockFields(date), from)
  return new Date(...clockFields(new TZDate(moment, to)))
}

function clockFields(date: Date): [number, number, number, number, number, number, number] {
  return [
    date.getFullYear(),
    date.getMonth(),
    date.getDate(),
    date.getHours(),
    date.getMinutes(),
    date.getSeconds(),
    date.getMilliseconds(),
  ]
}
