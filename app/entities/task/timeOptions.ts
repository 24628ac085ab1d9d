import {
  addMinutes,
  differenceInMinutes,
  endOfDay,
  format,
  formatISO,
  isSameDay,
  roundToNearestMinutes,
  startOfDay,
} from 'date-fns'
import { range } from 'lodash-es'

export interface TimeOption {
  /** The moment in local ISO form. */
  id: string
  label: string
}

const QUARTERS_OF_A_DAY = 96

/** Every quarter of an hour of today, and the end of the day. */
export function startTimeOptions(pattern: string, now = new Date()): TimeOption[] {
  const midnight = startOfDay(now)
  const quarters = Array.from({ length: QUARTERS_OF_A_DAY }, (_, quarter) => {
    const date = new Date(midnight)
    date.setMinutes(quarter * 15)
    return date
  })
  return [...quarters, endOfDay(now)].map(date => ({ id: formatISO(date), label: timeLabel(date, pattern) }))
}

/** 15, 30 and 45 minutes after the start, then every half hour of the same day, and the end of the day. */
export function endTimeOptions(start: Date, pattern: string): TimeOption[] {
  const dayEnd = endOfDay(start)
  const times = [15, 30, 45, ...range(60, 25 * 60, 30)]
    .map(minutes => addMinutes(start, minutes))
    .filter(time => time < dayEnd)

  return [...times, dayEnd].map(date => ({
    id: formatISO(date),
    label: `${timeLabel(date, pattern)} — ${durationText(differenceInMinutes(date, start))}`,
  }))
}

/**
 * The closest quarter of an hour. In the last minutes of a day this is the end of the day, since the next quarter is
 * tomorrow's.
 */
export function closestStartTime(now = new Date()): string {
  const quarter = roundToNearestMinutes(now, { nearestTo: 15 })
  return formatISO(isSameDay(quarter, now) ? quarter : endOfDay(now))
}

function timeLabel(date: Date, pattern: string): string {
  if (date.getTime() === startOfDay(date).getTime()) return 'Start of Day'
  if (date.getTime() === endOfDay(date).getTime()) return 'End of Day'
  return format(date, pattern)
}

function durationText(minutes: number): string {
  const hours = Math.floor(minutes / 60)
  const rest = minutes % 60
  return [hours && `${hours}hr${hours > 1 ? 's' : ''}`, rest && `${rest}mins`].filter(Boolean).join(' ')
}
