import { addDays, max } from 'date-fns'
import { deserializeTaskDateObject, extractDate, getRecurringEventInstances } from '@/shared/dates'
import type { CalendarEvent, StoredEvent } from '@/shared/records'
import { SourceFailure } from '../Runner'

/** All of these are far beyond any real calendar. */
const MOST_EVENTS = 50_000
const MOST_OCCURRENCES_A_WEEK = 10_000
const LONGEST_READING = 60_000

/** A few lines of a feed can mean millions of occurrences, and the window would have to hold them all. */
export class FeedBudget {
  private readonly began = performance.now()
  private occurrences = 0

  checkTime(): void {
    if (performance.now() - this.began > LONGEST_READING) throw new SourceFailure('The calendar took too long to read.')
  }

  checkSize(events: Omit<StoredEvent, 'id' | 'vaultId'>[], now: Date): void {
    if (events.length > MOST_EVENTS) throw new SourceFailure('The calendar has more than 50,000 events.')
    for (const { recurrence, ...dates } of events) {
      if (!recurrence) continue
      const [start, end] = [dates.start, dates.end].map(deserializeTaskDateObject)
      const series: CalendarEvent = { id: '', vaultId: '', recurrence, start, end }
      const from = max([now, extractDate(start) ?? now])
      this.occurrences += getRecurringEventInstances(series, { start: from, end: addDays(from, 6) }).length
      if (this.occurrences > MOST_OCCURRENCES_A_WEEK) throw new SourceFailure('The calendar repeats too many events.')
      this.checkTime()
    }
  }
}
