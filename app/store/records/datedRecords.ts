import { subDays, subMilliseconds } from 'date-fns'
import { extractDate, isAllDay, type Dated } from '@/shared/dates/dateObjects'
import { toDayKey } from '@/shared/dates/days'
import { isInRange, type CalendarRange } from '@/shared/dates/ranges'
import { midnightOfDayIn } from '@/shared/dates/recurrence/dayNumbers'
import type { TaskDateObject } from '@/shared/records'
import { RecordIndex } from './RecordIndex'
import type { RecordTable } from './RecordTable'

/** In milliseconds. */
const DAY = 24 * 60 * 60 * 1000

/** Finds dated records by the day on which they are due. What lasts from Monday to Wednesday is due on Wednesday. */
export class DueDayIndex<Row extends Dated & { id: string }> {
  private readonly index: RecordIndex<Row, string>
  /** Records of several days. `inRange` looks through them, since they can begin in a range and be due after it. */
  private readonly long: RecordIndex<Row, 'long'>

  constructor(
    private readonly table: RecordTable<Row>,
    isListed: (row: Row) => boolean = () => true,
  ) {
    this.index = new RecordIndex(table, row => (isListed(row) ? daysOf(row).slice(-1) : []))
    this.long = new RecordIndex(table, row => (isListed(row) && daysOf(row).length > 1 ? ['long'] : []))
  }

  on(dayKey: string): Row[] {
    return this.index.rows(dayKey)
  }

  before(dayKey: string): Row[] {
    return this.index.rowsWhere(due => due < dayKey)
  }

  inRange(range: CalendarRange): Row[] {
    const first = toDayKey(range.start)
    const last = toDayKey(range.end)
    const dueInRange = this.index.rowsWhere(due => due >= first && due <= last)
    const dueLater = this.long.rows('long').filter(row => daysOf(row).at(-1)! > last)
    return this.table.inOrderOfArrival([...dueInRange, ...dueLater].filter(row => isInRange(row, range)))
  }
}

/**
 * The day whose agenda has it: the last one, or the first for what has hours and lasts less than a day. So a party from
 * Saturday at 8 to Sunday at 2 is Saturday's.
 */
export function agendaDaysOf(row: Dated): string[] {
  const { start, end } = row
  const isShort = !isAllDay(start) && Number(extractDate(end)) - Number(extractDate(start)) < DAY
  return isShort ? daysOf(row).slice(0, 1) : daysOf(row).slice(-1)
}

/** The first day and, when it is another, the last. */
function daysOf({ start, end }: Dated): string[] {
  const startDate = extractDate(start)
  if (!startDate) return []
  const firstDay = toDayKey(startDate)
  const endDate = extractDate(end)
  if (!endDate) return [firstDay]
  // An all-day end is stored as the day after the last day. A time that ends at midnight does not reach into the next
  // day.
  const lastDay = toDayKey(isAllDay(start) ? subDays(endDate, 1) : subMilliseconds(endDate, 1))
  return lastDay > firstDay ? [firstDay, lastDay] : [firstDay]
}

/**
 * For a device that has come into another time zone. Whole days are held as midnights of the device's time. Without
 * this, a task for Monday would stand on Sunday after a flight from Berlin to New York.
 */
export function followTimeZone<Row extends Dated & { id: string }>(table: RecordTable<Row>, former: string): void {
  table.replaceAll(table.list.map(row => withLocalDates(row, former)))
}

/** Browsers remember the hours of a `Date` in the zone in which it was read. Only a copy has those of the new one. */
function withLocalDates<Row extends object>(row: Row, former: string): Row {
  const dates = Object.entries(row).flatMap(([field, value]: [string, unknown]): [string, unknown][] => {
    if (value instanceof Date) return [[field, new Date(value)]]
    if (!isDateObject(value)) return []
    const { date, dateTime } = value
    return [
      [field, { ...value, date: date && midnightOfDayIn(former, date), dateTime: dateTime && new Date(dateTime) }],
    ]
  })
  return dates.length > 0 ? { ...row, ...Object.fromEntries(dates) } : row
}

function isDateObject(value: unknown): value is TaskDateObject {
  return typeof value === 'object' && value !== null && 'dateTime' in value
}

export function latestStartFirst(a: Dated, b: Dated): number {
  return (extractDate(b.start)?.getTime() ?? 0) - (extractDate(a.start)?.getTime() ?? 0)
}
