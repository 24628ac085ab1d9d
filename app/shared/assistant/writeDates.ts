import { format } from 'date-fns'
import { deserializeTaskDateObject, extractDate, parseStoredDate } from '../dates'
import { localRule, recurrenceText } from '../dates/recurrence'
import type { StoredDateObject, TaskDateObject } from '../records'

type Dates = StoredDateObject | TaskDateObject | null | undefined

/** "2026-12-27 16:00 - 17:00, every week on Mon" */
export function writeDates(storedStart: Dates, storedEnd?: Dates, rule?: string | null): string | undefined {
  const [start, end] = [deserializeTaskDateObject(storedStart), deserializeTaskDateObject(storedEnd)]
  const [first, last] = [extractDate(start), extractDate(end)]
  if (!first) return undefined
  const day = format(first, 'yyyy-MM-dd')
  const from = start?.dateTime ? `${day} ${format(first, 'HH:mm')}` : day
  // The end of an all-day date is the day after its last.
  const lastDay = last && format(start?.dateTime ? last : new Date(last.getTime() - 1), 'yyyy-MM-dd')
  const until = [lastDay !== day && lastDay, last && start?.dateTime && format(last, 'HH:mm')].filter(Boolean).join(' ')
  return [until ? `${from} - ${until}` : from, rule && recurrenceText(localRule(rule, start))]
    .filter(Boolean)
    .join(', ')
}

const moment = String.raw`((?:date|datetime):-?\d+)`
const taskDates = new RegExp(
  String.raw`(?<! ) +start:${moment}(?: end:${moment})?(?: rrule:[\w-]+(?::(\S*))?)?(?=\s|$)`,
  'gi',
)

/** The markdown of a page as a person would write it. */
export function withReadableDates(markdown: string): string {
  return markdown.replace(taskDates, (written, start: string, end?: string, rule?: string) => {
    const dates = writeDates(parseStoredDate(start), parseStoredDate(end), rule)
    return dates ? ` (${dates})` : written
  })
}
