import type { CalendarEvent, TaskDateObject } from '../../records'
import { extractDate, isAllDay } from '../dateObjects'
import { clockInZone, isKnownZone, momentInZone } from '../timeZones'
import { DAY, dayNumberInZone, localDayNumber, localMidnight, type DayNumber } from './dayNumbers'
import type { RecurringDays } from './RecurringDays'
import { recurringDaysOf } from './recurringDaysOf'
import { readListedTimes, type SeriesTime } from './writtenTimes'

export type Series = Pick<CalendarEvent, 'start' | 'recurrence'>

/** By then, clocks that are changed have been. */
const MORNING = DAY / 6

/** Records are frozen and replaced as a whole, and a calendar asks for the same ones again and again. */
const read = new WeakMap<Series, EventSeries | null>()

/**
 * When the occurrences of a recurring event begin. They keep their time on the clock of the start's zone, wherever the
 * device is; a series of whole days has its dates everywhere. What recurs within a day is there once.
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
  /** The rule begins nothing after it. */
  private readonly lastMoment: number
  private readonly listed: SeriesTime[]
  private readonly starts = new Map<DayNumber, number>()

  private constructor(start: TaskDateObject, first: Date, lines: string[]) {
    this.isAllDay = isAllDay(start)
    this.timeZone = !this.isAllDay && isKnownZone(start.timeZone) ? start.timeZone : null
    this.firstDay = dayNumberInZone(first, this.timeZone)
    this.timeOfDay = clockInZone(first, this.timeZone) - this.firstDay * DAY
    this.days = recurringDaysOf(lines.join('\n'), start, this.timeZone)
    this.lastMoment = this.days?.lastMoment?.getTime() ?? Infinity

    const listed = readListedTimes(lines, 'RDATE', this.isAllDay, this.timeZone)
    if (!this.days && listed.length > 0) listed.push({ day: this.firstDay, moment: null })
    const excluded = listed.length > 0 ? readListedTimes(lines, 'EXDATE', this.isAllDay, this.timeZone) : []
    const excludedDays = new Set(excluded.map(time => time.day))
    // They stay, on no day, so that a series of which nothing is left is still one.
    this.listed = listed.map(time => (excludedDays.has(time.day) ? { ...time, day: NaN } : time))
  }

  /** The day of the series on which a date or a moment lies. */
  dayOf(dateObject: TaskDateObject | null): DayNumber | null {
    if (dateObject?.date) return localDayNumber(dateObject.date)
    return dateObject?.dateTime ? dayNumberInZone(dateObject.dateTime, this.timeZone) : null
  }

  /** The starts on those days of the series, both included, in order. */
  between(first: DayNumber, last: DayNumber, excepted: ReadonlySet<DayNumber | null>): Date[] {
    const ofRule = (this.days?.between(first, last) ?? [])
      .filter(day => !excepted.has(day))
      .map(day => this.startOn(day))
      .filter(start => start <= this.lastMoment)
    const listed = this.listed
      .filter(({ day }) => day >= first && day <= last && !excepted.has(day))
      .map(({ day, moment }) => moment?.getTime() ?? this.startOn(day))
    return [...new Set([...ofRule, ...listed])].sort((a, b) => a - b).map(start => new Date(start))
  }

  /** Moves a time as far on the clock of the series as it is from one moment to another. */
  moveAlike(time: Date, from: Date, to: Date): Date {
    const clock = (moment: Date) => clockInZone(moment, this.timeZone)
    return momentInZone(clock(time) + clock(to) - clock(from), this.timeZone)
  }

  /** Whether clocks can be changed while it goes on so long. For most series nobody needs to ask its zone. */
  isAtNight(length: number): boolean {
    return length > 0 && (this.timeOfDay < MORNING || this.timeOfDay + length > DAY)
  }

  /** Asking another zone for its clock is slow. */
  private startOn(day: DayNumber): number {
    const known = this.starts.get(day)
    if (known !== undefined) return known
    const start = this.isAllDay ? localMidnight(day) : momentInZone(day * DAY + this.timeOfDay, this.timeZone)
    this.starts.set(day, start.getTime())
    return start.getTime()
  }
}
