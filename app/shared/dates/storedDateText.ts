import type { TaskDateObject } from '../records'
import { localTimeZone } from './timeZones'

const storedDate = /^(date|datetime):(-?\d+)$/i

/** A task's date as its element and its line of markdown carry it: "date:" or "dateTime:" and milliseconds. */
export function formatStoredDate(dateObject: TaskDateObject | null | undefined): string | null {
  if (dateObject?.dateTime) return `dateTime:${dateObject.dateTime.getTime()}`
  if (dateObject?.date) return `date:${dateObject.date.getTime()}`
  return null
}

/** Older pages say "datetime:". Anything else is no date. */
export function parseStoredDate(text: string | null | undefined): TaskDateObject | null {
  const [, kind, milliseconds] = storedDate.exec(text ?? '') ?? []
  const date = new Date(Number(milliseconds))
  if (!kind || Number.isNaN(date.getTime())) return null
  const timeZone = localTimeZone()
  return kind.toLowerCase() === 'date' ? { date, dateTime: null, timeZone } : { date: null, dateTime: date, timeZone }
}
