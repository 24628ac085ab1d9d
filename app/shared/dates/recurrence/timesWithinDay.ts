import { range } from 'lodash-es'
import { Frequency } from 'rrule'
import { DAY, type DayNumber } from './dayNumbers'
import { numbers, parseRule } from './readRule'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const periodLengths: Partial<Record<Frequency, number>> = { [Frequency.HOURLY]: HOUR, [Frequency.MINUTELY]: MINUTE }

/** One every quarter of an hour. What comes more often is shown once a day: nobody could read it. */
const MOST_TIMES = 96

/** What a rule says of the hours within its days. */
export interface TimesWithinDay {
  /** The rule of the days alone, without an end by count. */
  ruleOfDays: string
  /** The number of occurrences; 0 when it goes on. */
  count: number
  /** In milliseconds from midnight, on the clock of the series. On some of the days there may be none. */
  on: (day: DayNumber) => number[]
}

/** Null for a rule that has its occurrences at the time of its start, as most do. */
export function readTimesWithinDay(
  lines: readonly string[],
  firstDay: DayNumber,
  timeOfStart: number,
): TimesWithinDay | null {
  const rule = lines.find(line => /^rrule:/i.test(line))?.toUpperCase()
  const options = rule && parseRule(rule)
  if (!options || options.freq === Frequency.SECONDLY) return null

  const { freq = Frequency.DAILY, interval, count, byhour, byminute } = options
  const period = periodLengths[freq] ?? DAY
  const hours = period < DAY ? range(24) : [Math.floor(timeOfStart / HOUR)]
  const minutes = period < HOUR ? range(60) : [Math.floor((timeOfStart % HOUR) / MINUTE)]
  const times = orAll(numbers(byhour), hours)
    .flatMap(hour => orAll(numbers(byminute), minutes).map(minute => hour * HOUR + minute * MINUTE))
    .map(time => time + (timeOfStart % MINUTE))
    .sort((a, b) => a - b)
  if (period === DAY && times.length === 1 && times[0] === timeOfStart) return null

  const periodOf = (day: DayNumber, time: number) => Math.floor((day * DAY + time) / period)
  const firstPeriod = periodOf(firstDay, timeOfStart)
  const isInPeriod = (day: DayNumber, time: number) =>
    period === DAY || (periodOf(day, time) - firstPeriod) % (interval || 1) === 0
  const on = (day: DayNumber) => times.filter(time => (day > firstDay || time >= timeOfStart) && isInPeriod(day, time))
  if (on(firstDay + 1).length > MOST_TIMES) return null

  const withoutCount = rule.replace(/;?COUNT=\d+/, '')
  const ruleOfDays = withoutCount.replace(/FREQ=\w+/, 'FREQ=DAILY').replace(/;?INTERVAL=\d+/, '')
  return { ruleOfDays: period === DAY ? withoutCount : ruleOfDays, count: count ?? 0, on }
}

function orAll(named: number[], all: number[]): number[] {
  return named.length > 0 ? named : all
}
