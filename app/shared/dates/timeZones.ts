import { TZDate } from '@date-fns/tz'
import { endOfDay, startOfDay } from 'date-fns'

/** The IANA name of the device's time zone. */
export function localTimeZone(): string {
  return Intl.DateTimeFormat().resolvedOptions().timeZone
}

/** The moment at which the day that contains `date` begins in that zone. */
export function startOfDayInTimeZone(date: Date, timeZone: string): Date {
  return new Date(startOfDay(new TZDate(date, timeZone)).getTime())
}

export function endOfDayInTimeZone(date: Date, timeZone: string): Date {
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
