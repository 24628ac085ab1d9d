import { TZDate } from '@date-fns/tz'
import { Frequency, RRule, type Options } from 'rrule'
import { dayNumber, endOfTime, localDayNumber, type DayNumber } from './dayNumbers'

/** What an item's recurrence says, apart from the day on which it starts. */
export interface Rule {
  options: Partial<Options>
  /** The last day on which it may occur. */
  lastDay: DayNumber
  /** Days taken out of the series. */
  excluded: ReadonlySet<DayNumber>
}

/**
 * Reads lines such as "RRULE:FREQ=WEEKLY;BYDAY=MO" and "EXDATE;TZID=Europe/Berlin:20240115T100000". A text that
 * is no rule gives null.
 */
export function readRule(lines: readonly string[], allDay: boolean): Rule | null {
  const text = lines.find(line => /^rrule:/i.test(line))
  const options = text === undefined ? null : readOptions(text)
  if (!options) return null

  const until = /UNTIL=([^;]+)/i.exec(text ?? '')?.[1]
  const excluded = lines.filter(line => /^exdate/i.test(line)).flatMap(line => readExcludedDays(line, allDay))
  return {
    options: { ...options, until: null },
    lastDay: (until && readWrittenDay(until, allDay)) || endOfTime,
    excluded: new Set(excluded),
  }
}

function readOptions(text: string): Partial<Options> | null {
  try {
    const parts = text.slice('RRULE:'.length).trim().toUpperCase().split(';').filter(Boolean)
    const options = RRule.parseString(parts.join(';'))
    return options.freq === undefined ? null : onWholeDays(onStartDayOfYear(options))
  } catch {
    return null
  }
}

/** A yearly rule recurs on the start's month and day, whatever month and day it names itself. */
function onStartDayOfYear(options: Partial<Options>): Partial<Options> {
  const { bymonth: _month, bymonthday: _day, ...others } = options
  const namesOnlyDate = !Object.keys(others).some(name => name.startsWith('by'))
  return options.freq === Frequency.YEARLY && namesOnlyDate ? others : options
}

const timesPerDay: Partial<Record<Frequency, number>> = {
  [Frequency.HOURLY]: 24,
  [Frequency.MINUTELY]: 1440,
  [Frequency.SECONDLY]: 86_400,
}

/** Something that recurs within a day is shown once on that day. */
function onWholeDays(options: Partial<Options>): Partial<Options> {
  const {
    freq = Frequency.DAILY,
    interval,
    count,
    byhour: _hour,
    byminute: _minute,
    bysecond: _second,
    ...others
  } = options
  const timesInDay = timesPerDay[freq] ?? 1
  const days = (interval || 1) / timesInDay
  return {
    ...others,
    freq: Math.min(freq, Frequency.DAILY),
    interval: Math.max(1, Math.round(days)),
    count: count && Math.ceil(count * Math.min(1, days)),
  }
}

/** "EXDATE", perhaps with parameters, ":" and moments separated by commas. */
function readExcludedDays(line: string, allDay: boolean): DayNumber[] {
  const [head = '', moments = ''] = line.split(/:(?=[\dT,Z]+$)/i)
  const timeZone = /TZID="?([^;:"]+)/i.exec(head)?.[1]
  return moments.split(',').flatMap(moment => readWrittenDay(moment, allDay, timeZone) ?? [])
}

/** The local calendar day of "yyyyMMdd" or "yyyyMMddTHHmmss", with "Z" in UTC. All-day items mean the day as written. */
function readWrittenDay(text: string, allDay: boolean, timeZone?: string): DayNumber | null {
  const match = /^(\d{4})(\d\d)(\d\d)(?:T(\d\d)(\d\d)(\d\d)(Z?))?/i.exec(text.trim())
  if (!match) return null
  const [year = 0, month = 0, day = 0, hours = 0, minutes = 0, seconds = 0] = match
    .slice(1, 7)
    .map(part => Number(part || 0))
  const writtenDay = dayNumber(year, month - 1, day)
  const zone = match[7] ? 'UTC' : timeZone
  if (allDay || !match[4] || !zone) return writtenDay

  const moment = new TZDate(year, month - 1, day, hours, minutes, seconds, zone)
  return localDayNumber(new Date(moment.getTime())) || writtenDay
}
