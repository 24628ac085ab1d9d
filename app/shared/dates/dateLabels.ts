import {
  addDays,
  addWeeks,
  differenceInCalendarDays,
  format,
  isSameDay,
  isSameMonth,
  isSameYear,
  max,
  setMonth,
  startOfDay,
} from 'date-fns'
import { DateFormat } from '../constants'
import { extractDate, type Dated } from './dateObjects'
import { localRule, recurrenceText } from './recurrence'
import { defaultDateTimeOptions, formatTimeLabel, formatTimeSpan, type DateTimeOptions } from './timeLabels'

interface Repeating extends Dated {
  rrule?: string | null
  recurrence?: readonly string[] | null
}

/** When a page, task or event is, such as "today 9-10:30AM", "3-5 May" or "every week on Mon". */
export function formatDateLabel(item: Repeating, base = new Date(), options = defaultDateTimeOptions): string {
  return formatEventDateLabel(item, base, options)
}

/** The same for a text that is also read on another day, when "today" would be wrong. */
export function formatLastingDateLabel(item: Repeating, options = defaultDateTimeOptions): string {
  const start = extractDate(item.start) ?? new Date()
  const showYear = options.showYear || !isSameYear(start, new Date())
  // Half a year away in the same year, no day is called "today", and the year is not named for that alone.
  return formatDateLabel(item, setMonth(start, (start.getMonth() + 6) % 12), { ...options, showYear })
}

export function formatEventDateLabel(item: Repeating, base: Date, options: DateTimeOptions): string {
  if (item.recurrence?.length || item.rrule) return formatRecurringEventLabel(item, base, options)

  const { start, end } = item
  if (start?.date && end?.date)
    return formatDateRangeLabel(start.date, max([start.date, addDays(end.date, -1)]), base, options)
  if (start?.dateTime && end?.dateTime) {
    return formatDateTimeRangeLabel({ start: start.dateTime, end: end.dateTime }, base, options)
  }
  if (start?.date) return formatDayLabel(start.date, base, options)
  if (start?.dateTime) return formatDateTimeLabel(start.dateTime, base, options)
  return ''
}

/** The rule in words, for a timed item after its times. */
export function formatRecurringEventLabel(item: Repeating, _base: Date, options: DateTimeOptions): string {
  const { start, end } = item
  if (!start) return ''
  const ofEvent = item.recurrence?.find(line => /^rrule:/i.test(line)) ?? ''
  const rule = recurrenceText(item.rrule ? localRule(item.rrule, start) : ofEvent)
  if (!start.dateTime) return rule
  return `${formatTimeSpan(start.dateTime, end?.dateTime ?? start.dateTime, options)} ${rule}`
}

export function formatDateRangeLabel(firstDay: Date, lastDay: Date, base: Date, options: DateTimeOptions): string {
  const withYear = { ...options, showYear: options.showYear || !isSameYear(firstDay, lastDay) }
  const [first, last] = [formatDayLabel(firstDay, base, withYear), formatDayLabel(lastDay, base, withYear)]
  if (isSameDay(firstDay, lastDay)) return first
  if (!canShareMonth(firstDay, lastDay, base)) return `${first} - ${last}`
  return options.dateFormat === DateFormat.US ? `${first}-${format(lastDay, 'd')}` : `${format(firstDay, 'd')}-${last}`
}

/** "3-5 May" */
function canShareMonth(firstDay: Date, lastDay: Date, base: Date): boolean {
  return (
    isSameMonth(firstDay, lastDay) &&
    isSameYear(firstDay, base) &&
    !relativeDayWord(firstDay, base) &&
    isNearDate(firstDay, base)
  )
}

export function formatDateTimeRangeLabel(
  { start, end }: { start: Date; end: Date },
  base: Date,
  options: DateTimeOptions,
): string {
  const withYear = { ...options, showYear: options.showYear || !isSameYear(start, end) }
  if (isSameDay(start, end)) return `${formatDayLabel(start, base, withYear)} ${formatTimeSpan(start, end, options)}`
  return `${formatDateTimeLabel(start, base, withYear)} - ${formatDateTimeLabel(end, base, withYear)}`
}

/** "tomorrow 9:30AM" */
export function formatDateTimeLabel(date: Date, base: Date, options: DateTimeOptions): string {
  return `${formatDayLabel(date, base, options)} ${formatTimeLabel(date, { ...options, showMeridiem: true })}`
}

/** "today", "8 Jan" or "Jan 8, 2023" */
export function formatDayLabel(date: Date, base: Date, options: DateTimeOptions): string {
  const word = relativeDayWord(date, base)
  if (word) return word
  return formatDay(date, { ...options, showYear: options.showYear || !isSameYear(date, base) })
}

/** "8 Jan", "Jan 8, 2023" or "Mon, 8 Jan" */
export function formatDay(
  date: Date,
  { dateFormat, showYear, showWeekday }: Omit<DateTimeOptions, 'timeFormat'> & { showWeekday?: boolean },
): string {
  const isMonthFirst = dateFormat === DateFormat.US
  const year = isMonthFirst ? ', yyyy' : ' yyyy'
  return format(date, `${showWeekday ? 'EEE, ' : ''}${isMonthFirst ? 'MMM d' : 'd MMM'}${showYear ? year : ''}`)
}

export function relativeDayWord(date: Date, base: Date): 'today' | 'tomorrow' | 'yesterday' | '' {
  const days = differenceInCalendarDays(date, base)
  if (days === 0) return 'today'
  if (days === 1) return 'tomorrow'
  return days === -1 ? 'yesterday' : ''
}

/** From the start of today to two weeks from now. */
export function isNearDate(date: Date, base: Date): boolean {
  return date >= startOfDay(base) && date <= addWeeks(base, 2)
}
