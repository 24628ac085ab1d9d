import { dayNumber, utcDate, weekdayOf, type DayNumber } from './dayNumbers'
import type { NamedWeekday, Rule } from './readRule'

type DayTest = (day: DayNumber) => boolean

/** Whether a day fulfils every condition that a rule sets. */
export function dayFilterOf(rule: Rule): DayTest {
  const tests: DayTest[] = []
  if (rule.weekdays.length) tests.push(weekdayTest(rule))
  if (rule.months.length) tests.push(day => rule.months.includes(utcDate(day).getUTCMonth() + 1))
  if (rule.monthDays.length) tests.push(placeTest(rule.monthDays, monthAround))
  if (rule.yearDays.length) tests.push(placeTest(rule.yearDays, yearAround))
  if (rule.weeks.length) tests.push(weekTest(rule))
  return day => tests.every(test => test(day))
}

interface Span {
  first: DayNumber
  last: DayNumber
}

function monthAround(day: DayNumber): Span {
  const date = utcDate(day)
  const [year, month] = [date.getUTCFullYear(), date.getUTCMonth()]
  return { first: dayNumber(year, month, 1), last: dayNumber(year, month + 1, 0) }
}

function yearAround(day: DayNumber): Span {
  const year = utcDate(day).getUTCFullYear()
  return { first: dayNumber(year, 0, 1), last: dayNumber(year, 11, 31) }
}

/** Places count from 1, or from -1 at the end. */
function placeTest(places: readonly number[], spanAround: (day: DayNumber) => Span): DayTest {
  return day => {
    const { first, last } = spanAround(day)
    return places.includes(day - first + 1) || places.includes(day - last - 1)
  }
}

function weekdayTest({ weekdays, frequency, months }: Rule): DayTest {
  const hasPlaces = frequency === 'monthly' || frequency === 'yearly'
  const spanAround = frequency === 'yearly' && months.length === 0 ? yearAround : monthAround
  return day => {
    const named = weekdays.filter(({ weekday }) => weekday === weekdayOf(day))
    return named.some(({ n }) => !n || !hasPlaces || n === placeOfWeekday(n, day, spanAround(day)))
  }
}

/** The how manieth of its weekday a day is, counted from the side that `n` counts from. */
function placeOfWeekday(n: NonNullable<NamedWeekday['n']>, day: DayNumber, { first, last }: Span): number {
  return n > 0 ? Math.floor((day - first) / 7) + 1 : -Math.floor((last - day) / 7) - 1
}

/** A week belongs to the year that has most of its days. */
function weekTest({ weeks, weekStart }: Rule): DayTest {
  return day => {
    const middle = day - ((weekdayOf(day) - weekStart + 7) % 7) + 3
    const { first, last } = yearAround(middle)
    return weeks.includes(Math.floor((middle - first) / 7) + 1) || weeks.includes(-Math.floor((last - middle) / 7) - 1)
  }
}
