import { addMinutes, differenceInMinutes, endOfDay, isSameDay } from 'date-fns'
import type { Dated } from '@/shared/dates'

export interface Times {
  start: Date
  end: Date | null
}

/** A task that begins at another time keeps its length, but does not reach into the next day. Whole days are no length. */
export function timesFromStart(task: Dated, start: Date): Times {
  const [oldStart, oldEnd] = [task.start?.dateTime, task.end?.dateTime]
  if (!oldStart || !oldEnd) return { start, end: null }
  const end = addMinutes(start, differenceInMinutes(oldEnd, oldStart))
  return { start, end: isSameDay(start, end) ? end : endOfDay(start) }
}
