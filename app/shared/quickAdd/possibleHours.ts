import type { Clock } from './TimeWords'

/** Minutes. */
export const HOUR = 60
export const HALF_DAY = 12 * HOUR
/** The earliest hour that each word means. The last one here counts: the 2 of a "movie night" is the morning's. */
const earliestHours: [word: RegExp, hour: number][] = [
  [/\b(?:cinema|concert|drinks|movies?|party|pub|table for|theat(?:er|re))\b/i, 10],
  [/\b(?:breakfast|wake)\b/i, 5],
  [/\b(?:morning|wake (?:at|(?:\w+ )?up)|alarm|get up)\b/i, 3],
  [/\b(?:dinner|supper|afternoon|evening)\b/i, 12],
  [/\b(?:to)?night\b/i, 17],
]
/** These leave at night, too. */
const travel = /\b(?:airport|ferry|flight|train)s?\b/i

/** Minutes from the midnight before. */
export interface Hours {
  from: number
  to: number
}

/**
 * What an hour can mean. "At 3" is in the afternoon and "at 9" in the morning; "at 7" can be both, unless what happens
 * tells it. Where the next hour is meant that a clock shows, "at 9" can be both, too.
 */
export function possibleHours([start, end = start]: Clock[], text: string, isNext: boolean): Hours[] {
  if (!start || !end) return []
  // "11-1" and "9 to 5" end in the afternoon, "10pm to 2" the next day.
  const endOf = (from: number) => halvesOf(end).find(to => to > from) ?? end.minutes + 2 * HALF_DAY
  const [early, late] = halvesOf(start).map(from => ({ from, to: start === end ? from : endOf(from) }))
  if (!early || !late) return early ? [early] : []
  // "3-5pm" begins in the afternoon.
  if (!end.isOpen) return [late.to - late.from < HALF_DAY ? late : early]

  const [, earliest] = earliestHours.findLast(([word]) => word.test(text)) ?? []
  if (earliest) return [early.from < earliest * HOUR && late.from >= earliest * HOUR ? late : early]
  // "7-3" would not end on that day.
  if (late.to > 2 * HALF_DAY) return [early]
  if (early.from < (travel.test(text) ? 1 : 6) * HOUR) return [late]
  return early.from < (isNext ? 10 : 8) * HOUR ? [early, late] : [early]
}

const halvesOf = ({ minutes, isOpen }: Clock) => (isOpen ? [minutes, minutes + HALF_DAY] : [minutes])
