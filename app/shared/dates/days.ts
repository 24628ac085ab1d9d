import { differenceInSeconds, format, isSameDay, set, subHours } from 'date-fns'

/** My Day turns to the next day at three in the morning, since people who work past midnight finish the day before. */
export const ROLL_OVER_HOUR = 3

/** "yyyy-MM-dd" of the local calendar day: the `dailyDoc` of the day's page. */
export function toDayKey(date: Date): string {
  const year = String(date.getFullYear()).padStart(4, '0')
  const month = String(date.getMonth() + 1).padStart(2, '0')
  const day = String(date.getDate()).padStart(2, '0')
  return `${year}-${month}-${day}`
}

/** The day of My Day to which a moment belongs. */
export function toMyDayKey(time: Date): string {
  return toDayKey(subHours(time, ROLL_OVER_HOUR))
}

/** Local midnight of a "yyyy-MM-dd" day. */
export function parseDayKey(dayKey: string): Date {
  const [year, month, day] = dayKey.split('-').map(Number)
  return new Date(year ?? NaN, (month ?? NaN) - 1, day ?? NaN)
}

/** "Monday, Jan 8, 2024" */
export function toDailyDocTitle(dayKey: string): string {
  return dailyDocTitleFromDate(parseDayKey(dayKey))
}

export function dailyDocTitleFromDate(date: Date): string {
  return format(date, 'EEEE, LLL d, yyyy')
}

/** Days from `from` to `date`, a part of a day counting as a whole one; 0 on the same calendar day. */
export function daysUntil(date: Date, from: Date): number {
  if (isSameDay(date, from)) return 0
  return Math.ceil(differenceInSeconds(date, from) / 86_400) || 0
}

export function copyTimeOfDay(date: Date, source: Date): Date {
  return set(date, { hours: source.getHours(), minutes: source.getMinutes() })
}

export function copyTimeOfDayWithSeconds(date: Date, source: Date): Date {
  return set(date, { hours: source.getHours(), minutes: source.getMinutes(), seconds: source.getSeconds() })
}
