import type { TaskDateObject } from '../../records'
import { extractDate } from '../dateObjects'
import { localDayNumber, localMidnight, type DayNumber } from './dayNumbers'

/** The same time of day on another calendar day; an all-day date moves on by the extra days. */
export function shiftDateObjectToLocalDay(dateObject: TaskDateObject, day: Date, extraDays = 0): TaskDateObject {
  return shiftDateObjectToOccurrence(dateObject, localDayNumber(day), extraDays)
}

/** The same for a day as a rule yields it. */
export function shiftDateObjectToOccurrence(dateObject: TaskDateObject, day: DayNumber, extraDays = 0): TaskDateObject {
  return {
    ...dateObject,
    dateTime: dateObject.dateTime ? atTimeOf(dateObject.dateTime, day) : null,
    date: dateObject.date ? localMidnight(day + extraDays) : null,
  }
}

function atTimeOf(time: Date, day: DayNumber): Date {
  const date = localMidnight(day)
  date.setHours(time.getHours(), time.getMinutes(), time.getSeconds(), time.getMilliseconds())
  return date
}

/** How many calendar days after its start something ends; an item past midnight ends a day later. */
export function daysToEnd(start: TaskDateObject, end: TaskDateObject): number {
  const [startDate, endDate] = [extractDate(start), extractDate(end)]
  return startDate && endDate ? Math.max(0, localDayNumber(endDate) - localDayNumber(startDate)) : 0
}
