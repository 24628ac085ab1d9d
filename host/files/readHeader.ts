import { parse as parseDates } from 'chrono-node'
import { differenceInCalendarDays, format } from 'date-fns'
import { isRecord } from '@/shared/isRecord'
import type { Mapping } from './frontMatter'

type Transformer = (metadata: Mapping) => Mapping

/** What the application understands of a front matter that a person or another program wrote. */
export function deserializeMetadata(header: Mapping | null): Mapping {
  const transformers: Transformer[] = [parseTagsAndLabels, parseDate, parseDateObjectOnEntity]
  return transformers.reduce((metadata, transform) => transform(metadata), { ...header })
}

/** Tags are what the application calls labels, and count before them. */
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
function parseDate(metadata: Mapping): Mapping {
  const reference = typeof metadata.updatedAt === 'string' ? new Date(metadata.updatedAt) : new Date()
  const now = Number.isNaN(reference.getTime()) ? new Date() : reference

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

/** A start or end that names no time is none. */
function parseDateObjectOnEntity(metadata: Mapping): Mapping {
  if (!metadata.start && !metadata.end) return metadata
  return { ...metadata, start: dateOrNull(metadata.start), end: dateOrNull(metadata.end) }
}

function dateOrNull(value: unknown): Mapping | null {
  return isRecord(value) && (value.date || value.dateTime) ? value : null
}

function readDateText(text: string, now: Date): { date: string } | { dateTime: string } | undefined {
  // Moments as the application writes them; read as words, midnight would count as the whole day.
  if (/^\d{4}-\d\d-\d\dT/.test(text)) return Number.isNaN(Date.parse(text)) ? undefined : { dateTime: text }

  const found = parseDates(text, now, { forwardDate: true })[0]?.start
  if (!found) return undefined

  const moment = found.date()
  // The parser counts "next friday" from the next week on; people mean the coming one.
  if (nextWeekday.test(text) && differenceInCalendarDays(moment, now) > 7) moment.setDate(moment.getDate() - 7)

  const namesAnHour = found.isCertain('hour') && found.get('hour') !== 0
  return namesAnHour ? { dateTime: moment.toISOString() } : { date: format(moment, 'yyyy-MM-dd') }
}

const nextWeekday = /\bnext\s+(mon|tue|wed|thu|fri|sat|sun)/i
