import { format, formatRelative } from 'date-fns'
import { enUS } from 'date-fns/locale/en-US'
import { DateFormat, TimeFormat } from '../constants'
import type { Dated } from './dateObjects'
import type { WeekStart } from './ranges'
import { readTimeZone } from './timeZones'

/** How the user wants to read dates and times. */
export interface DateTimeOptions {
  timeFormat: TimeFormat
  dateFormat: DateFormat
  /** Also in the current year. */
  showYear?: boolean
  /** AM or PM, which a range of times leaves out when its end says it too. */
  showMeridiem?: boolean
  /** "9 AM", as in the grid of a day. */
  isSpaced?: boolean
}

const monthFirst =
  /^Asia\/(?:Manila|Seoul|Shanghai|Taipei|Tokyo)|^America\/(?:Adak|Anchorage|Boise|Chicago|Denver|Detroit|Indiana|Juneau|Kentucky|Los_Angeles|Louisville|Menominee|Metlakatla|New_York|Nome|North_Dakota|Phoenix|Sitka|Yakutat)|^Pacific\/Honolulu/

/** Whether the month comes first. The browser's language does not tell it: many have an American one. */
export function dateFormatIn(timeZone: string): DateFormat {
  return monthFirst.test(timeZone) ? DateFormat.US : DateFormat.EU
}

const beginsOnMonday =
  /^(?:Australia|Europe)\/|^Atlantic\/(?:Azores|Canary|Madeira|Reykjavik)|^Pacific\/(?:Auckland|Chatham)/

/** The first day of a week in calendars: Monday in Europe, Australia and New Zealand. Elsewhere it differs. */
export function weekStartIn(timeZone: string): WeekStart {
  return beginsOnMonday.test(timeZone) ? 1 : 0
}

/** Until somebody has chosen others. */
export const defaultDateTimeOptions: DateTimeOptions = {
  timeFormat: TimeFormat.HOUR_12,
  dateFormat: dateFormatIn(readTimeZone()),
}

/** "last Monday at 9:30 AM"; beyond a week the date in digits. */
export function formatRelativeTime(
  date: Date,
  base: Date,
  timeFormat: TimeFormat = TimeFormat.HOUR_12,
  dateFormat: DateFormat = DateFormat.US,
): string {
  const time = timeFormat === TimeFormat.HOUR_24 ? 'H:mm' : 'h:mm aa'
  const patterns = {
    lastWeek: `'last' eeee 'at' ${time}`,
    yesterday: `'yesterday at' ${time}`,
    today: `'today at' ${time}`,
    tomorrow: `'tomorrow at' ${time}`,
    nextWeek: `eeee 'at' ${time}`,
    other: dateFormat === DateFormat.EU ? 'dd/MM/yyyy' : 'MM/dd/yyyy',
  }
  return formatRelative(date, base, { locale: { ...enUS, formatRelative: token => patterns[token] } })
}

/** "09:30AM - 10:00AM", or one time when nothing comes after it. */
export function formatEventTimeRange(item: Dated, timeFormat: TimeFormat = TimeFormat.HOUR_12): string {
  if (!item.start?.dateTime) return ''
  const pattern = timeFormat === TimeFormat.HOUR_24 ? 'H:mm' : 'hh:mmaa'
  const start = format(item.start.dateTime, pattern)
  const end = item.end?.dateTime ? format(item.end.dateTime, pattern) : start
  return start === end ? start : `${start} - ${end}`
}

/** The pattern of fields and lists in which a time is chosen: "9:00PM" or "21:00". */
export function timeFieldPattern(timeFormat: TimeFormat): string {
  return timeFormat === TimeFormat.HOUR_24 ? 'H:mm' : 'h:mmaa'
}

/** "9", "9:30PM" or "21:30" */
export function formatTimeLabel(date: Date, { timeFormat, showMeridiem, isSpaced }: DateTimeOptions): string {
  if (timeFormat === TimeFormat.HOUR_24) return format(date, 'H:mm')
  const meridiem = showMeridiem ? `${isSpaced ? ' ' : ''}aa` : ''
  return format(date, `h${date.getMinutes() === 0 ? '' : ':mm'}${meridiem}`)
}

/** "9-10:30AM": the start names its half of the day only when the end lies in the other. */
export function formatTimeSpan(start: Date, end: Date, options: DateTimeOptions): string {
  const endLabel = formatTimeLabel(end, { ...options, showMeridiem: true })
  if (start.getTime() === end.getTime()) return endLabel
  const showMeridiem = start.getHours() < 12 !== end.getHours() < 12
  return `${formatTimeLabel(start, { ...options, showMeridiem })}-${endLabel}`
}
