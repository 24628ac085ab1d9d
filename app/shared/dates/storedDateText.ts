import { isSameDay, startOfDay } from 'date-fns'
import type { TaskDateObject } from '../records'
import { localTimeZone } from './timeZones'

const storedDate = /^(date|datetime):(-?\d+)$/i
/** At this hour in UTC, clocks from Honolulu to Auckland show the same day. */
const HOUR_OF_ONE_DAY = 10

/** A task's date as its element and its line of markdown carry it: "date:" or "dateTime:" and milliseconds. */
export function formatStoredDate(dateObject: TaskDateObject | null | undefined): string | null {
  if (dateObject?.dateTime) return `dateTime:${dateObject.dateTime.getTime()}`
  if (dateObject?.date) return `date:${momentOfDay(dateObject.date).getTime()}`
  return null
}

/** A device elsewhere reads the day from this moment; local midnight would be the day before for all in the west. */
function momentOfDay(date: Date): Date {
  const moment = new Date(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate(), HOUR_OF_ONE_DAY))
  return isSameDay(moment, date) ? moment : date
}

/** Older pages say "datetime:". Anything else is no date. */
export function parseStoredDate(text: string | null | undefined): TaskDateObject | null {
  if (!text) return null
  const [, kind, milliseconds] = storedDate.exec(text) ?? []
  const date = new Date(Number(milliseconds))
  if (!kind || Number.isNaN(date.getTime())) return null
  const timeZone = localTimeZone()
  if (kind.toLowerCase() === 'date') return { date: startOfDay(date), dateTime: null, timeZone }
  return { date: null, dateTime: date, timeZone }
}
