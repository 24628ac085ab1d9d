import { differenceInMinutes, format } from 'date-fns'
import { TimeFormat } from '@/shared/constants'
import { isAllDay } from '@/shared/dates'
import type { CalendarItemTimes } from '@/shared/records'

export interface CellTime {
  kind: 'allday' | 'duration' | 'start'
  text: string
}

/** A short item has room for its start alone. */
export function cellTime({ startObject, startTime, endTime }: CalendarItemTimes, timeFormat: TimeFormat): CellTime {
  if (isAllDay(startObject)) return { kind: 'allday', text: '' }
  const label = (time: Date, withHalf = true) =>
    format(
      time,
      timeFormat === TimeFormat.HOUR_24 ? 'H:mm' : `h${time.getMinutes() ? ':mm' : ''}${withHalf ? ' aa' : ''}`,
    )
  if (differenceInMinutes(endTime, startTime) < 45) return { kind: 'start', text: label(startTime) }
  const crossesNoon = startTime.getHours() < 12 !== endTime.getHours() < 12
  return { kind: 'duration', text: `${label(startTime, crossesNoon)}-${label(endTime)}` }
}
