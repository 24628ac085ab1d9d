import { addDays, areIntervalsOverlapping, max, min } from 'date-fns'
import type { CalendarRange } from '@/shared/dates/ranges'

export interface SyncTokenEntry {
  syncToken: string | null
  /** The ranges that were fetched, in order. Between any two lies more than a day. */
  intervals: CalendarRange[]
}

/** Sync tokens by integration and calendar. They are kept for as long as the worker lives. */
export const syncTokenCache = new Map<string, Map<string, SyncTokenEntry>>()

/**
 * The token with which Google tells only what has changed. It is given only if the whole range was fetched before. From
 * now on the range counts as fetched.
 */
export function lookupSyncToken(
  integrationId: string,
  calendarId: string,
  range?: CalendarRange | null,
): string | null {
  const entry = syncTokenCache.get(integrationId)?.get(calendarId)
  if (!entry || !range) return entry?.syncToken ?? null

  const near = entry.intervals.find(interval => isNear(interval, range))
  const isCovered = near !== undefined && overlappingDays(near, range) === overlappingDays(range, range)
  const merged: CalendarRange[] = []
  for (const interval of [...entry.intervals, range].sort((a, b) => +a.start - +b.start)) {
    const last = merged.at(-1)
    if (last && isNear(last, interval)) merged.splice(-1, 1, { start: last.start, end: max([last.end, interval.end]) })
    else merged.push(interval)
  }
  entry.intervals = merged
  return isCovered ? entry.syncToken : null
}

function isNear(stored: CalendarRange, { start, end }: CalendarRange): boolean {
  return areIntervalsOverlapping(stored, { start: addDays(start, -1), end: addDays(end, 1) }, { inclusive: true })
}

function overlappingDays(a: CalendarRange, b: CalendarRange): number {
  return Math.max(0, Math.ceil((+min([a.end, b.end]) - +max([a.start, b.start])) / 86_400_000))
}
