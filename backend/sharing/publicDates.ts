import { mapValues } from 'lodash-es'
import { DateFormat, TimeFormat } from '@/shared/constants'
import { formatLastingDateLabel, recurrenceText, type Dated } from '@/shared/dates'
import { escapeText } from '@/shared/pageHtml/escapeHtml'
import { writeAttributes } from './toPublicContent'

const daily = { hour: 'numeric', minute: '2-digit' } as const
const thisYear = { day: 'numeric', month: 'short', ...daily } as const
const shapes = { daily, thisYear, anyYear: { year: 'numeric', ...thisYear } } as const
const inUtc = mapValues(shapes, shape => new Intl.DateTimeFormat('en-GB', { ...shape, timeZone: 'UTC' }))

export interface PublicDates extends Dated {
  rrule?: string
}

/** Days are the same for all readers. Hours are told in UTC, until `localTimes` tells them as the reader's clock does. */
export function writeDate(item: PublicDates): string {
  const { start, end, rrule } = item
  if (!start?.dateTime) {
    return escapeText(formatLastingDateLabel(item, { timeFormat: TimeFormat.HOUR_24, dateFormat: DateFormat.EU }))
  }
  const [from, to] = [start.dateTime, end?.dateTime ?? start.dateTime]
  const isThisYear = [from, to].every(date => date.getUTCFullYear() === new Date().getUTCFullYear())
  const shape = rrule ? 'daily' : isThisYear ? 'thisYear' : 'anyYear'
  const dates = { datetime: from.toISOString(), 'data-end': to.toISOString(), 'data-shape': shape }
  const time = `<time${writeAttributes(dates)}>${inUtc[shape].formatRange(from, to)} UTC</time>`
  return rrule ? `${time} ${escapeText(recurrenceText(rrule))}` : time
}

/** The script of pages with hours. */
export const localTimes = `
const shapes = ${JSON.stringify(shapes)}
const { hourCycle } = new Intl.DateTimeFormat([], { hour: 'numeric' }).resolvedOptions()
for (const time of document.querySelectorAll('time')) {
  const format = new Intl.DateTimeFormat('en-GB', { ...shapes[time.dataset.shape], hourCycle })
  time.textContent = format.formatRange(new Date(time.dateTime), new Date(time.dataset.end))
}`
