import { clockInZone } from '../timeZones'

/**
 * A calendar day as a whole number, counted from 1 January 1970. Rules are worked out in these, so that neither
 * time zones nor clock changes can move an occurrence to another day.
 */
export type DayNumber = number

export const DAY = 86_400_000

export function dayNumber(year: number, month: number, day: number): DayNumber {
  return Date.UTC(year, month, day) / DAY
}

/** Far enough for any calendar, near enough for a rule that never comes true. */
export const endOfTime = dayNumber(2200, 0, 1)

export function localDayNumber(date: Date): DayNumber {
  return dayNumber(date.getFullYear(), date.getMonth(), date.getDate())
}

/** The day that a zone has at a moment; without one, the device. */
export function dayNumberInZone(moment: Date, timeZone: string | null): DayNumber {
  return timeZone ? Math.floor(clockInZone(moment, timeZone) / DAY) : localDayNumber(moment)
}

/** Local midnight of the day that it is in that zone. */
export function midnightOfDayIn(timeZone: string, moment: Date): Date {
  return localMidnight(dayNumberInZone(moment, timeZone))
}

/** The date whose UTC fields are those of the day. */
export function utcDate(day: DayNumber): Date {
  return new Date(day * DAY)
}

/** From Monday. */
export function weekdayOf(day: DayNumber): number {
  return (((day + 3) % 7) + 7) % 7
}

export function utcDayNumber(date: Date): DayNumber {
  return Math.floor(date.getTime() / DAY)
}

export function localMidnight(day: DayNumber): Date {
  const date = utcDate(day)
  return new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate())
}
