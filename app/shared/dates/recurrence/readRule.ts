import { TZDate } from '@date-fns/tz'
import { Frequency, RRule, Weekday, type Options } from 'rrule'
import { dayNumber, endOfTime, localDayNumber, type DayNumber } from './dayNumbers'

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
 * is no rule gives null.
 */
export function readRule(lines: readonly string[], allDay: boolean): Rule | null {
  const text = lines.find(line => /^rrule:/i.test(line))?.toUpperCase()
  const options = text && parseRule(text)
  if (!options) return null

  const until = /UNTIL=([^;]+)/.exec(text)?.[1]
  const exclusions = lines.filter(line => /^exdate/i.test(line))
  const rule = {
    ...frequencyOf(options),
    lastDay: (until && readWrittenDay(until, allDay)) || endOfTime,
    weekStart: options.wkst instanceof Weekday ? options.wkst.weekday : 0,
    months: numbers(options.bymonth),
    weeks: numbers(options.byweekno),
    yearDays: numbers(options.byyearday),
    monthDays: numbers(options.bymonthday),
    weekdays: [options.byweekday ?? []].flat().filter(weekday => weekday instanceof Weekday),
    positions: numbers(options.bysetpos),
    excluded: new Set(exclusions.flatMap(line => readExcludedDays(line, allDay))),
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

function numbers(values: number | number[] | null | undefined): number[] {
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

/** A yearly rule that names a date means the date on which the item starts. */
function onDateOfStart(rule: Rule): Rule {
  const namesOnlyDate = [rule.weeks, rule.yearDays, rule.weekdays, rule.positions].every(({ length }) => length === 0)
  return namesOnlyDate ? { ...rule, months: [], monthDays: [] } : rule
}

/** "EXDATE", perhaps with parameters, ":" and moments separated by commas. */
function readExcludedDays(line: string, allDay: boolean): DayNumber[] {
  const [head = '', moments = ''] = line.split(/:(?=[\dTZ,]+$)/i)
  const timeZone = /TZID="?([^;:"]+)/i.exec(head)?.[1]
  return moments.split(',').flatMap(moment => readWrittenDay(moment, allDay, timeZone) ?? [])
}

/**
 * The local calendar day of "yyyyMMdd" or "yyyyMMddTHHmmss", which "Z" puts in UTC. For an all-day item the day is
 * meant as it is written.
 */
function readWrittenDay(text: string, allDay: boolean, timeZone?: string): DayNumber | null {
  const match = /^(\d{4})(\d\d)(\d\d)(?:T(\d\d)(\d\d)(\d\d)(Z?))?/i.exec(text.trim())
  if (!match) return null

  const [year = 0, month = 0, day = 0, ...clock] = match.slice(1, 7).map(part => Number(part || 0))
  const writtenDay = dayNumber(year, month - 1, day)
  const zone = match[7] ? 'UTC' : timeZone
  if (allDay || !match[4] || !zone) return writtenDay

  const [hours = 0, minutes = 0, seconds = 0] = clock
  const moment = new TZDate(year, month - 1, day, hours, minutes, seconds, zone)
  // Some programs write names of zones that nobody else knows.
  return localDayNumber(new Date(moment.getTime())) || writtenDay
}
