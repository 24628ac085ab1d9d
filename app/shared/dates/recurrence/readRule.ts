import { Frequency, RRule, Weekday, type Options } from 'rrule'
import { endOfTime, type DayNumber } from './dayNumbers'
import { readListedTimes, readWrittenTime } from './writtenTimes'

/** A weekday from Monday, every one of them or the n-th of a month or year, from its end when negative. */
export interface NamedWeekday {
  weekday: number
  n?: number
}

/** What an item's recurrence says, apart from the day on which it starts. An empty list sets no condition. */
export interface Rule {
  frequency: 'daily' | 'weekly' | 'monthly' | 'yearly'
  interval: number
  /** The number of occurrences; 0 when it goes on. */
  count: number
  /** The last day on which it may occur. */
  lastDay: DayNumber
  /** Where its end is a time: nothing begins after it. */
  lastMoment: Date | null
  /** From Monday. */
  weekStart: number
  months: number[]
  weeks: number[]
  yearDays: number[]
  monthDays: number[]
  weekdays: NamedWeekday[]
  /** Which of a period's days are meant. */
  positions: number[]
  /** Days taken out of the series. */
  excluded: ReadonlySet<DayNumber>
}

/**
 * Reads lines such as "RRULE:FREQ=WEEKLY;BYDAY=MO" and "EXDATE;TZID=Europe/Berlin:20240115T100000". A text that
 * is no rule gives null. Its days are those of the zone, or of the device.
 */
export function readRule(lines: readonly string[], allDay: boolean, timeZone: string | null = null): Rule | null {
  const text = lines.find(line => /^rrule:/i.test(line))?.toUpperCase()
  const options = text && parseRule(text)
  if (!options) return null

  const until = /UNTIL=([^;]+)/.exec(text)?.[1]
  const last = until ? readWrittenTime(until, allDay, timeZone) : null
  const rule = {
    ...frequencyOf(options),
    lastDay: last?.day ?? endOfTime,
    lastMoment: last?.moment ?? null,
    weekStart: options.wkst instanceof Weekday ? options.wkst.weekday : 0,
    months: numbers(options.bymonth),
    weeks: numbers(options.byweekno),
    yearDays: numbers(options.byyearday),
    monthDays: numbers(options.bymonthday),
    weekdays: [options.byweekday ?? []].flat().filter(weekday => weekday instanceof Weekday),
    positions: numbers(options.bysetpos),
    excluded: new Set(readListedTimes(lines, 'EXDATE', allDay, timeZone).map(({ day }) => day)),
  }
  return rule.frequency === 'yearly' ? onDateOfStart(rule) : rule
}

/** Some programs write small letters, or end a rule with ";". */
export function parseRule(text: string): Partial<Options> | null {
  try {
    const parts = text.trim().toUpperCase().replace('RRULE:', '').split(';').filter(Boolean)
    const options = RRule.parseString(parts.join(';'))
    return options.freq === undefined ? null : options
  } catch {
    return null
  }
}

export function numbers(values: number | number[] | null | undefined): number[] {
  return [values ?? []].flat().filter(Number.isInteger)
}

const frequencies: Partial<Record<Frequency, Rule['frequency']>> = {
  [Frequency.YEARLY]: 'yearly',
  [Frequency.MONTHLY]: 'monthly',
  [Frequency.WEEKLY]: 'weekly',
}

const timesPerDay: Partial<Record<Frequency, number>> = {
  [Frequency.HOURLY]: 24,
  [Frequency.MINUTELY]: 1440,
  [Frequency.SECONDLY]: 86_400,
}

/** What recurs within a day is shown once on that day. */
function frequencyOf(options: Partial<Options>): Pick<Rule, 'frequency' | 'interval' | 'count'> {
  const { freq = Frequency.DAILY, interval, count } = options
  const days = (interval || 1) / (timesPerDay[freq] ?? 1)
  return {
    frequency: frequencies[freq] ?? 'daily',
    interval: Math.max(1, Math.round(days)),
    count: Math.ceil((count ?? 0) * Math.min(1, days)),
  }
}

/** A yearly rule that names one date means the date on which the item starts. */
function onDateOfStart(rule: Rule): Rule {
  const namesOnlyDate = [rule.weeks, rule.yearDays, rule.weekdays, rule.positions].every(({ length }) => length === 0)
  const namesOne = rule.months.length <= 1 && rule.monthDays.length <= 1 && rule.monthDays.every(day => day > 0)
  return namesOnlyDate && namesOne ? { ...rule, months: [], monthDays: [] } : rule
}
