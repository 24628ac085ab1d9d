import { differenceInMinutes } from 'date-fns'
import type { TimeFormat } from '@/shared/constants'
import { defaultDateTimeOptions, formatTimeLabel, formatTimeSpan, isAllDay } from '@/shared/dates'
import type { CalendarItemTimes } from '@/shared/records'

export interface CellTime {
  kind: 'allday' | 'duration' | 'start'
  text: string
}

/** A short item only has room for its start. */
export function cellTime({ startObject, startTime, endTime }: CalendarItemTimes, timeFormat: TimeFormat): CellTime {
  if (isAllDay(startObject)) return { kind: 'allday', text: '' }
  const options = { ...defaultDateTimeOptions, timeFormat, showMeridiem: true, isSpaced: true }
  if (differenceInMinutes(endTime, startTime) < 45) return { kind: 'start', text: formatTimeLabel(startTime, options) }
  return { kind: 'duration', text: formatTimeSpan(startTime, endTime, options) }
}
