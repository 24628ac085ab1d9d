import { dayFilterOf } from './dayFilter'
import { dayNumber, utcDate, weekdayOf, type DayNumber } from './dayNumbers'
import type { Rule } from './readRule'

/**
 * The days of a rule, cut into periods, so that looking for the next or the last one needs no walk from the start
 * of the series. (The rule library walks, and for a day that never comes it walks to the year 9999.)
 */
export interface Periods {
  /** The period that contains a day from the start on. */
  indexOf: (day: DayNumber) => number
  /** The days of one period in ascending order; some may lie before the start. */
  days: (index: number) => DayNumber[]
}

interface Spans {
  indexOf: (day: DayNumber) => number
  /** The first day of a period. */
  first: (index: number) => DayNumber
  /** The day after its last. */
  end: (index: number) => DayNumber
}

export function periodsOf(anyRule: Rule, start: DayNumber): Periods {
  const rule = withDaysOfStart(anyRule, start)
  const spans = spansOf(rule, start)
  const matches = dayFilterOf(rule)

  function days(index: number): DayNumber[] {
    const found: DayNumber[] = []
    const end = spans.end(index)
    for (let day = spans.first(index); day < end; day++) if (matches(day)) found.push(day)
    return rule.positions.length ? found.filter((_, place) => isAtPosition(rule.positions, place, found.length)) : found
  }

  return { indexOf: spans.indexOf, days }
}

function isAtPosition(positions: readonly number[], place: number, length: number): boolean {
  return positions.includes(place + 1) || positions.includes(place - length)
}

/** A rule that names no days of its own means those on which the item starts. */
function withDaysOfStart(rule: Rule, start: DayNumber): Rule {
  const namesDays = [rule.weeks, rule.yearDays, rule.monthDays, rule.weekdays].some(({ length }) => length > 0)
  if (namesDays || rule.frequency === 'daily') return rule
  if (rule.frequency === 'weekly') return { ...rule, weekdays: [{ weekday: weekdayOf(start) }] }

  const monthDays = [utcDate(start).getUTCDate()]
  if (rule.frequency === 'monthly') return { ...rule, monthDays }
  // Every twelfth month is looked through faster than a year.
  if (rule.months.length === 0) return { ...rule, frequency: 'monthly', interval: 12 * rule.interval, monthDays }
  return { ...rule, monthDays }
}

function spansOf(rule: Rule, start: DayNumber): Spans {
  if (rule.frequency === 'daily') return equalSpans(start, rule.interval, 1)
  if (rule.frequency === 'weekly') {
    const firstWeek = start - ((weekdayOf(start) - rule.weekStart + 7) % 7)
    return equalSpans(firstWeek, 7 * rule.interval, 7)
  }
  if (rule.frequency === 'yearly') return monthSpans(start, 12 * rule.interval, 12)
  const [monthDay = 0, ...others] = rule.monthDays
  const months = monthSpans(start, rule.interval, 1)
  return monthDay > 0 && others.length === 0 ? singleDays(months, monthDay) : months
}

/** Most monthly rules name one day, and need look at no other. */
function singleDays(months: Spans, monthDay: number): Spans {
  return {
    indexOf: months.indexOf,
    first: index => months.first(index) + monthDay - 1,
    end: index => Math.min(months.end(index), months.first(index) + monthDay),
  }
}

function equalSpans(start: DayNumber, step: number, length: number): Spans {
  return {
    indexOf: day => Math.floor((day - start) / step),
    first: index => start + index * step,
    end: index => start + index * step + length,
  }
}

function monthSpans(start: DayNumber, step: number, length: number): Spans {
  const monthOf = (day: DayNumber) => utcDate(day).getUTCFullYear() * 12 + utcDate(day).getUTCMonth()
  const firstOf = (month: number) => dayNumber(Math.floor(month / 12), month % 12, 1)
  const startMonth = length === 12 ? utcDate(start).getUTCFullYear() * 12 : monthOf(start)
  return {
    indexOf: day => Math.floor((monthOf(day) - startMonth) / step),
    first: index => firstOf(startMonth + index * step),
    end: index => firstOf(startMonth + index * step + length),
  }
}
