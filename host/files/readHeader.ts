import { parse as findDates } from 'chrono-node'
import { differenceInCalendarDays, format } from 'date-fns'
import { isRecord } from '@/shared/isRecord'
import type { Mapping } from './frontMatter'

type Transformer = (metadata: Mapping) => Mapping

/**
 * Turns the values of a front matter into the fields that the application knows. Dates in words count from the date of
 * the file: "tomorrow" in an old note is the day after it was written.
 */
export function deserializeMetadata(header: Mapping | null, fileDate?: string): Mapping {
  const parseDates = (metadata: Mapping) => parseDate(metadata, fileDate)
  const transformers: Transformer[] = [parseTagsAndLabels, parseDates, parseDateObjectOnEntity]
  return transformers.reduce((metadata, transform) => transform(metadata), { ...header })
}

/** "tags:" are what the application calls labels. Where a file has both keys, "tags:" counts. */
function parseTagsAndLabels({ tags, ...metadata }: Mapping): Mapping {
  const labels = hasEntries(tags) ? tags : metadata.labels
  if (!hasEntries(labels)) return tags === undefined ? metadata : { ...metadata, tags }
  return { ...metadata, labels: [labels].flat().flatMap(readLabel) }
}

function hasEntries(value: unknown): boolean {
  return Array.isArray(value) ? value.length > 0 : Boolean(value)
}

function readLabel(entry: unknown): string[] {
  const label: unknown = isRecord(entry) ? entry.label : entry
  return typeof label === 'string' || typeof label === 'number' ? [String(label)] : []
}

/** Dates may be written in words, such as "next friday 9am". */
function parseDate(metadata: Mapping, fileDate: string | undefined): Mapping {
  const dates = [metadata.updatedAt, fileDate].map(date => new Date(typeof date === 'string' ? date : NaN))
  const now = dates.find(date => !Number.isNaN(date.getTime())) ?? new Date()

  const read = { ...metadata }
  for (const key of ['start', 'end']) {
    const value = read[key]
    if (typeof value === 'string') {
      read[key] = readDateText(value, now)
      if (!read[key]) delete read[key]
    } else if (isRecord(value) && typeof value.date === 'string') {
      read[key] = { ...value, ...readDateText(value.date, now) }
    }
  }
  return read
}

/** Drops a start or end in which no date was found. */
function parseDateObjectOnEntity(metadata: Mapping): Mapping {
  if (!metadata.start && !metadata.end) return metadata
  return { ...metadata, start: dateOrNull(metadata.start), end: dateOrNull(metadata.end) }
}

function dateOrNull(value: unknown): Mapping | null {
  return isRecord(value) && (value.date || value.dateTime) ? value : null
}

function readDateText(text: string, now: Date): { date: string } | { dateTime: string } | undefined {
  if (text.length > LONGEST_DATE) return undefined
  // Moments as the application writes them; read as words, midnight would count as the whole day.
  if (/^\d{4}-\d\d-\d\dT/.test(text)) return Number.isNaN(Date.parse(text)) ? undefined : { dateTime: text }

  const found = findDates(text, now, { forwardDate: true })[0]?.start
  // A time alone is no date: a meeting at "16:00" is not one of today.
  if (!found || !dateParts.some(part => found.isCertain(part))) return undefined

  const moment = found.date()
  // The parser counts "next friday" from the next week on; people mean the coming one.
  if (nextWeekday.test(text) && differenceInCalendarDays(moment, now) > 7) moment.setDate(moment.getDate() - 7)

  const namesAnHour = found.isCertain('hour') && found.get('hour') !== 0
  return namesAnHour ? { dateTime: moment.toISOString() } : { date: format(moment, 'yyyy-MM-dd') }
}

const LONGEST_DATE = 200
const dateParts = ['day', 'weekday', 'month'] as const
const nextWeekday = /\bnext\s+(mon|tue|wed|thu|fri|sat|sun)/i
