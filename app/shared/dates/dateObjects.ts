import { isValid, parseISO } from 'date-fns'
import type { StoredDateObject, TaskDateObject } from '../records'
import { toDayKey } from './days'
import { localTimeZone } from './timeZones'

/** What has a start and perhaps an end: pages, tasks, events. */
export interface Dated {
  start?: TaskDateObject | null
  end?: TaskDateObject | null
}

export function isValidDate(value: unknown): value is Date {
  return value instanceof Date && isValid(value)
}

export function createTaskDateObject(
  date?: Date | null,
  dateTime?: Date | null,
  timeZone?: string | null,
): TaskDateObject | null {
  if (!date && !dateTime) return null
  return {
    date: isValidDate(date) ? date : null,
    dateTime: isValidDate(dateTime) ? dateTime : null,
    timeZone: timeZone ?? localTimeZone(),
  }
}

/** The moment that a date object stands for: local midnight of an all-day date. */
export function extractDate(dateObject: TaskDateObject | null | undefined): Date | null {
  return dateObject?.date ?? dateObject?.dateTime ?? null
}

export function isAllDay(dateObject: TaskDateObject | null | undefined): boolean {
  return Boolean(dateObject?.date)
}

export function hasDateTime(dateObject: TaskDateObject | null | undefined): boolean {
  return Boolean(dateObject?.dateTime)
}

/** From the stored form; also takes what is read already. */
export function deserializeTaskDateObject(
  stored: StoredDateObject | TaskDateObject | null | undefined,
): TaskDateObject | null {
  if (!stored) return null
  return { date: readDate(stored.date), dateTime: readDate(stored.dateTime), timeZone: stored.timeZone ?? null }
}

/** Files can be written by anybody; what is no date would stop every list in which it should be shown. */
function readDate(value: Date | string | null | undefined): Date | null {
  const date = typeof value === 'string' ? parseISO(value) : value
  return isValidDate(date) ? date : null
}

export function serializeTaskDateObject(
  dateObject: TaskDateObject | StoredDateObject | null | undefined,
): StoredDateObject | null {
  if (!dateObject || Object.keys(dateObject).length === 0) return null
  const { date, dateTime, timeZone } = dateObject
  return {
    date: date instanceof Date ? toDayKey(date) : (date ?? null),
    dateTime: dateTime instanceof Date ? dateTime.toISOString() : (dateTime ?? null),
    timeZone: timeZone ?? null,
  }
}

interface StoredDatedRecord {
  start?: StoredDateObject | TaskDateObject | null
  end?: StoredDateObject | TaskDateObject | null
  updatedAt?: Date | string | null
  createdAt?: Date | string | null
}

/** A stored page, task or event with date values in place of texts. */
export function deserializeDatedRecord<Stored extends StoredDatedRecord>(record: Stored) {
  return {
    ...record,
    start: deserializeTaskDateObject(record.start),
    end: deserializeTaskDateObject(record.end),
    updatedAt: new Date(record.updatedAt ?? Date.now()),
    createdAt: new Date(record.createdAt ?? Date.now()),
  }
}
