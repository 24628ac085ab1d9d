import { subDays } from 'date-fns'
import { extractDate, isAllDay, type Dated } from '@/shared/dates/dateObjects'
import { toDayKey } from '@/shared/dates/days'
import { isInRange, type CalendarRange } from '@/shared/dates/ranges'
import { RecordIndex } from './RecordIndex'
import type { RecordTable } from './RecordTable'

/** The records of a table by the day on which they are due: the last day of their time, or the only one. */
export class DueDayIndex<Row extends Dated & { id: string }> {
  private readonly index: RecordIndex<Row, string>

  constructor(table: RecordTable<Row>, isDated: (row: Row) => boolean = () => true) {
    this.index = new RecordIndex(table, row => (isDated(row) ? dueDays(row) : []))
  }

  on(dayKey: string): Row[] {
    return this.index.rows(dayKey)
  }

  before(dayKey: string): Row[] {
    return this.index.rowsWhere(due => due < dayKey)
  }

  inRange(range: CalendarRange): Row[] {
    const firstDay = toDayKey(range.start)
    return this.index.rowsWhere(due => due >= firstDay).filter(row => isInRange(row, range))
  }
}

export function dueDay(item: Dated): string | null {
  return dueDays(item)[0] ?? null
}

function dueDays({ start, end }: Dated): string[] {
  const startDate = extractDate(start)
  if (!startDate) return []
  const endDate = extractDate(end)
  // An all-day end is stored as the day after the last day.
  const lastMoment = endDate && isAllDay(start) ? subDays(endDate, 1) : endDate
  return [toDayKey(lastMoment ?? startDate)]
}

export function latestStartFirst(a: Dated, b: Dated): number {
  return (extractDate(b.start)?.getTime() ?? 0) - (extractDate(a.start)?.getTime() ?? 0)
}
