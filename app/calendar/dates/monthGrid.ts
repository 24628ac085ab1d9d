import { addDays, isSameMonth, startOfMonth, startOfWeek } from 'date-fns'

export interface GridDay {
  value: Date
  /** The number of the day in its month. */
  text: string
  /** Belongs to the shown month. */
  current: boolean
}

export type Weekday = 0 | 1 | 2 | 3 | 4 | 5 | 6

/** The weeks that hold a month; six of them when every month shall be equally high. */
export function createMonthGrid(month: Date, weekStartsOn: Weekday, sixWeeks = false): GridDay[][] {
  const weeks: GridDay[][] = []
  let day = startOfWeek(startOfMonth(month), { weekStartsOn })
  while (weeks.length === 0 || isSameMonth(day, month) || (sixWeeks && weeks.length < 6)) {
    const first = day
    weeks.push(
      Array.from({ length: 7 }, (_, index) => {
        const value = addDays(first, index)
        return { value, text: String(value.getDate()), current: isSameMonth(value, month) }
      }),
    )
    day = addDays(first, 7)
  }
  return weeks
}
