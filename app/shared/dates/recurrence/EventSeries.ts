import type { CalendarEvent, TaskDateObject } from '../../records'
import { extractDate, isAllDay } from '../dateObjects'
import { clockInZone, isKnownZone, momentInZone } from '../timeZones'
import { DAY, dayNumberInZone, localDayNumber, localMidnight, type DayNumber } from './dayNumbers'
import type { RecurringDays } from './RecurringDays'
import { recurringDaysOf } from './recurringDaysOf'
import { readTimesWithinDay, type TimesWithinDay } from './timesWithinDay'
import { readListedTimes, type SeriesTime } from './writtenTimes'

export type Series = Pick<CalendarEvent, 'start' | 'recurrence'>

/** By then, clocks that are changed have been. */
const MORNING = DAY / 6

/** What tells an occurrence from the others: its day, or its moment where a day has several. */
export type OccurrenceKey = number

/** Records are frozen and replaced as a whole, and a calendar asks for the same ones again and again. */
const read = new WeakMap<Series, EventSeries | null>()

/**
 * When the occurrences of a recurring event begin. They keep their time on the clock of the start's zone, wherever the
 * device is; a series of whole days has its dates everywhere.
 */
export class EventSeries {
  /** Null for an event without a readable rule or listed dates. */
  static of(event: Series): EventSeries | null {
    const known = read.get(event)
    if (known !== undefined) return known
    const first = extractDate(event.start)
    const made =
      event.start && first && event.recurrence?.length && new EventSeries(event.start, first, event.recurrence)
    const series = made && (made.days || made.listed.length > 0) ? made : null
    if (Object.isFrozen(event)) read.set(event, series)
    return series
  }

  readonly days: RecurringDays | null
  readonly firstDay: DayNumber
  private readonly isAllDay: boolean
  private readonly timeZone: string | null
  private readonly timeOfDay: number
  /** Null for a series that comes once on each of its days. */
  private readonly times: TimesWithinDay | null
  /** The rule begins nothing after it. */
  private readonly lastMoment: number
  private readonly excluded: ReadonlySet<OccurrenceKey>
  private readonly listed: SeriesTime[]
  private readonly starts = new Map<DayNumber, number[]>()

  private constructor(start: TaskDateObject, first: Date, lines: string[]) {
    this.isAllDay = isAllDay(start)
    this.timeZone = !this.isAllDay && isKnownZone(start.timeZone) ? start.timeZone : null
    this.firstDay = dayNumberInZone(first, this.timeZone)
    this.timeOfDay = clockInZone(first, this.timeZone) - this.firstDay * DAY
    this.times = this.isAllDay ? null : readTimesWithinDay(lines, this.firstDay, this.timeOfDay)
    this.days = recurringDaysOf(this.times?.ruleOfDays ?? lines.join('\n'), start, this.timeZone)
    this.lastMoment = Math.min(this.days?.lastMoment?.getTime() ?? Infinity, this.momentOfLastCount())

    const listed = readListedTimes(lines, 'RDATE', this.isAllDay, this.timeZone)
    if (!this.days && listed.length > 0) listed.push({ day: this.firstDay, moment: null })
    const needsExcluded = listed.length > 0 || this.times !== null
    const excluded = needsExcluded ? readListedTimes(lines, 'EXDATE', this.isAllDay, this.timeZone) : []
    this.excluded = new Set(excluded.map(time => this.keyOfTime(time)))
    // They stay, on no day, so that a series of which nothing is left is still one.
    this.listed = listed.map(time => (this.excluded.has(this.keyOfTime(time)) ? { ...time, day: NaN } : time))
  }

  get hasSeveralADay(): boolean {
    return this.times !== null
  }

  /** Of its rule; 0 when it goes on. */
  get count(): number {
    return this.times?.count ?? this.days?.count ?? 0
  }

  /** Of its rule. */
  get lastDay(): DayNumber {
    const last = this.days?.lastDay ?? this.firstDay
    return this.times?.count ? Math.min(last, dayNumberInZone(new Date(this.lastMoment), this.timeZone)) : last
  }

  /** Whether the rule has an occurrence where the series starts. */
  get namesStart(): boolean {
    const isOnDay = this.days !== null && this.days.between(this.firstDay, this.firstDay).length > 0
    return isOnDay && (!this.times || this.times.on(this.firstDay)[0] === this.timeOfDay)
  }

  /** The day of the series on which a date or a moment lies. */
  dayOf(dateObject: TaskDateObject | null): DayNumber | null {
    if (dateObject?.date) return localDayNumber(dateObject.date)
    return dateObject?.dateTime ? dayNumberInZone(dateObject.dateTime, this.timeZone) : null
  }

  keyOf(dateObject: TaskDateObject | null): OccurrenceKey | null {
    const day = this.dayOf(dateObject)
    return day === null ? null : this.keyOfTime({ day, moment: dateObject?.dateTime ?? null })
  }

  /** The starts on those days of the series, both included, in order. */
  between(first: DayNumber, last: DayNumber, excepted: ReadonlySet<OccurrenceKey | null>): Date[] {
    const isOut = (key: OccurrenceKey) => excepted.has(key) || this.excluded.has(key)
    const ofRule = (this.days?.between(first, last) ?? [])
      .filter(day => !isOut(day))
      .flatMap(day => this.startsOn(day))
      .filter(start => start <= this.lastMoment && !isOut(start))
    const listed = this.listed
      .filter(time => time.day >= first && time.day <= last && !excepted.has(this.keyOfTime(time)))
      .map(({ day, moment }) => moment?.getTime() ?? this.momentAt(day, this.timeOfDay))
    return [...new Set([...ofRule, ...listed])].sort((a, b) => a - b).map(start => new Date(start))
  }

  /** Moves a time as far on the clock of the series as it is from one moment to another. */
  moveAlike(time: Date, from: Date, to: Date): Date {
    const clock = (moment: Date) => clockInZone(moment, this.timeZone)
    return momentInZone(clock(time) + clock(to) - clock(from), this.timeZone)
  }

  /** Whether clocks can be changed while it goes on so long. For most series nobody needs to ask its zone. */
  isAtNight(length: number): boolean {
    return length > 0 && (this.times !== null || this.timeOfDay < MORNING || this.timeOfDay + length > DAY)
  }

  private keyOfTime({ day, moment }: SeriesTime): OccurrenceKey {
    return this.times && moment ? moment.getTime() : day
  }

  /** Asking another zone for its clock is slow. */
  private startsOn(day: DayNumber): number[] {
    const known = this.starts.get(day)
    if (known) return known
    const starts = (this.times?.on(day) ?? [this.timeOfDay]).map(time => this.momentAt(day, time))
    this.starts.set(day, starts)
    return starts
  }

  private momentAt(day: DayNumber, time: number): number {
    return (this.isAllDay ? localMidnight(day) : momentInZone(day * DAY + time, this.timeZone)).getTime()
  }

  /** Where a rule has several a day, its days cannot count them. */
  private momentOfLastCount(): number {
    const { times, days } = this
    if (!times?.count || !days) return Infinity
    let left = times.count
    for (let day = days.next(this.firstDay); day !== null; day = days.next(day + 1)) {
      const last = times.on(day)[left - 1]
      if (last !== undefined) return this.momentAt(day, last)
      left -= times.on(day).length
    }
    return Infinity
  }
}
