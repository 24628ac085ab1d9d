import {
  deserializeTaskDateObject,
  extractDate,
  getRecurringEventInstances,
  getRecurringTaskInstances,
  isRecurringEvent,
  taskRecurrenceRule,
} from '@/shared/dates'
import type { CalendarEvent, Task } from '@/shared/records'
import type { Reminded } from '../../bridge/HostEvents'
import { ReminderDefaults } from './ReminderDefaults'

export type Remindable = CalendarEvent | Task

/** Milliseconds. */
export interface Span {
  after: number
  until: number
}

export interface Job {
  record: Remindable
  occurrenceId: string
  /** When it rings. */
  at: number
  /** When the task or event begins. */
  start: number
}

const MINUTE = 60_000
/**
 * A reminder that was due while the machine slept, or velnor was closed, still rings, unless its task or event began
 * longer ago than this.
 */
export const GRACE = 60 * MINUTE

export function isTask(record: Remindable): record is Task {
  return 'text' in record
}

/** The series of which a record changes, completes or cancels one occurrence. */
function seriesOf(record: Remindable): string | null {
  if (isTask(record)) return record.recurrentId?.split('__')[0] ?? null
  return record.velnorRecurringId && !(record.recurrence?.length && record.start) ? record.velnorRecurringId : null
}

/** The tasks and events of one vault, and when each of them rings. */
export class VaultReminders {
  readonly defaults = new ReminderDefaults()
  readonly records = new Map<string, Remindable>()
  private readonly exceptionIds = new Map<string, Set<string>>()

  /** `rung` holds what has rung, by `momentOf`. */
  constructor(private readonly rung: Set<string>) {}

  /**
   * Stores a record, or forgets it when it is null. Answers the ids of all whose reminders may have changed, such as the
   * series of which this is one day.
   */
  set(id: string, given: Remindable | null): string[] {
    const former = this.records.get(id)
    const formerSeries = former && seriesOf(former)
    if (formerSeries) this.exceptionIds.get(formerSeries)?.delete(id)
    this.records.delete(id)

    const series = given && seriesOf(given)
    if (given)
      this.records.set(id, {
        ...given,
        start: deserializeTaskDateObject(given.start),
        end: deserializeTaskDateObject(given.end),
      })
    if (series) this.exceptionIds.set(series, (this.exceptionIds.get(series) ?? new Set()).add(id))
    return [id, formerSeries, series, ...(this.exceptionIds.get(id) ?? [])].filter(
      touched => typeof touched === 'string',
    )
  }

  jobsOf(id: string, { after, until }: Span): Job[] {
    const record = this.records.get(id)
    if (!record?.start || this.isOff(record)) return []
    if (record.start.date) return []
    const minutes = isTask(record) ? this.defaults.ofTasks() : this.defaults.ofEvent(record)
    if (minutes.length === 0) return []

    const begins = { after: Date.now() - GRACE, until: until + Math.max(...minutes) * MINUTE }
    return this.occurrencesOf(record, begins).flatMap(({ id: occurrenceId, start: date }) => {
      const start = extractDate(date)?.getTime() ?? NaN
      const times = minutes.map(before => start - before * MINUTE)
      // "In 2 minutes" comes too late for a reminder 10 minutes before.
      const isLate =
        isTask(record) && times.every(at => at <= after) && !this.rung.has(momentOf({ occurrenceId, start }))
      return (isLate ? [start] : times)
        .filter(at => after < at && at <= until)
        .map(at => ({ record, occurrenceId, start, at }))
    })
  }

  /** It rings no more at its hour, whatever changes in it. */
  noteRung(job: Job): void {
    this.rung.add(momentOf(job))
  }

  /** Whether the task or event, or that day of a series, still begins then. */
  isDue({ id, occurrenceId, start }: Reminded): boolean {
    const record = this.records.get(id)
    if (!record?.start || this.isOff(record)) return false
    return this.occurrencesOf(record, { after: start - 1, until: start + 1 }).some(
      occurrence => occurrence.id === occurrenceId && extractDate(occurrence.start)?.getTime() === start,
    )
  }

  private isOff(record: Remindable): boolean {
    if (isTask(record)) return record.completed
    const series = this.records.get(seriesOf(record) ?? '')
    const isDeclined = record.attendees?.some(({ self, responseStatus }) => self && responseStatus === 'declined')
    return isDeclined || record.status === 'cancelled' || series?.status === 'cancelled'
  }

  private occurrencesOf(record: Remindable, { after, until }: Span): Remindable[] {
    const range = { start: new Date(after), end: new Date(until) }
    const exceptionIds = this.exceptionIds.get(record.id) ?? new Set()
    if (isTask(record)) {
      if (!taskRecurrenceRule(record)) return [record]
      return getRecurringTaskInstances(record, range).filter(({ id }) => !exceptionIds.has(id))
    }
    if (!isRecurringEvent(record)) return [record]
    const exceptions = [...exceptionIds].map(id => this.records.get(id) as CalendarEvent)
    return getRecurringEventInstances(record, range, exceptions)
  }
}

function momentOf({ occurrenceId, start }: Pick<Job, 'occurrenceId' | 'start'>): string {
  return `${occurrenceId} ${start}`
}
