import { Frequency, RRule, Weekday, type ByWeekday, type Options } from 'rrule'
import { dayNumber, endOfTime, utcDate, utcDayNumber, type DayNumber } from './dayNumbers'

/**
 * The days of a rule, cut into periods, so that looking for the next or the last one needs no walk from the start
 * of the series.
 */
export interface Periods {
  /** The period that contains a day from the start on. */
  indexOf(day: DayNumber): number
  /** The days of one period in ascending order; some may lie before the start. */
  days(index: number): DayNumber[]
}

/** What tasks usually repeat by is computed; everything else is left to the rule library. */
export function periodsOf(options: Partial<Options>, start: DayNumber): Periods {
  const interval = options.interval ?? 1
  const others = Object.keys(options).filter(name => name.startsWith('by'))
  const onlyBy = (name: keyof Options) => others.every(other => other === name)

  if (options.freq === Frequency.DAILY && others.length === 0) return dailyPeriods(start, interval)
  if (options.freq === Frequency.WEEKLY && onlyBy('byweekday')) return weeklyPeriods(options, start, interval)
  if (options.freq === Frequency.MONTHLY && onlyBy('bymonthday')) {
    const monthDay = options.bymonthday ?? utcDate(start).getUTCDate()
    if (typeof monthDay === 'number' && monthDay > 0) return monthlyPeriods(start, interval, monthDay)
  }
  if (options.freq === Frequency.YEARLY && others.length === 0) {
    return monthlyPeriods(start, 12 * interval, utcDate(start).getUTCDate())
  }
  return yearsOfLibrary(options, start)
}

function dailyPeriods(start: DayNumber, interval: number): Periods {
  return {
    indexOf: day => Math.floor((day - start) / interval),
    days: index => [start + index * interval],
  }
}

function weeklyPeriods(options: Partial<Options>, start: DayNumber, interval: number): Periods {
  const weekStart = options.wkst == null ? 0 : weekdayNumber(options.wkst)
  const offsetInWeek = (weekday: number) => (weekday - weekStart + 7) % 7
  const startOffset = offsetInWeek(utcDate(start).getUTCDay() === 0 ? 6 : utcDate(start).getUTCDay() - 1)
  const named = [options.byweekday ?? []].flat().map(weekday => offsetInWeek(weekdayNumber(weekday)))
  const offsets = named.length ? [...new Set(named)].sort((a, b) => a - b) : [startOffset]
  const firstWeek = start - startOffset
  return {
    indexOf: day => Math.floor((day - firstWeek) / (7 * interval)),
    days: index => offsets.map(offset => firstWeek + index * 7 * interval + offset),
  }
}

/** From Monday, as the rule library counts. */
function weekdayNumber(weekday: ByWeekday): number {
  if (typeof weekday === 'number') return weekday
  return weekday instanceof Weekday ? weekday.weekday : Weekday.fromStr(weekday).weekday
}

/** A month without that day is left out. */
function monthlyPeriods(start: DayNumber, interval: number, monthDay: number): Periods {
  const monthOf = (day: DayNumber) => utcDate(day).getUTCFullYear() * 12 + utcDate(day).getUTCMonth()
  const firstMonth = monthOf(start)
  return {
    indexOf: day => Math.floor((monthOf(day) - firstMonth) / interval),
    days: index => {
      const month = firstMonth + index * interval
      const day = dayNumber(Math.floor(month / 12), month % 12, monthDay)
      return monthOf(day) === month ? [day] : []
    },
  }
}

/** The library walks every series from its start, so what it found is kept and extended by doubling. */
function yearsOfLibrary(options: Partial<Options>, start: DayNumber): Periods {
  const { count: _count, ...withoutCount } = options
  const rule = new RRule({ ...withoutCount, dtstart: utcDate(start) }, true)
  const firstYear = utcDate(start).getUTCFullYear()
  const years: DayNumber[][] = []

  function expand(yearCount: number): void {
    const known = years.length
    const from = utcDate(dayNumber(firstYear + known, 0, 1))
    const to = utcDate(Math.min(endOfTime, dayNumber(firstYear + yearCount, 0, 0)))
    while (years.length < yearCount) years.push([])
    if (from > to) return
    for (const date of rule.between(from, to, true)) {
      years[date.getUTCFullYear() - firstYear]?.push(utcDayNumber(date))
    }
  }

  return {
    indexOf: day => utcDate(day).getUTCFullYear() - firstYear,
    days: index => {
      if (index >= years.length) expand(Math.max(index + 1, 2 * years.length))
      return years[index] ?? []
    },
  }
}
