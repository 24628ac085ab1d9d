import { TZDate } from '@date-fns/tz'
import { endOfDay, startOfDay } from 'date-fns'

let known = { timeZone: '', until: 0 }

/** The IANA name of the device's time zone. A device may travel, but asking for it each time takes too long. */
export function localTimeZone(): string {
  const now = Date.now()
  if (now > known.until) known = { timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone, until: now + 60_000 }
  return known.timeZone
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
