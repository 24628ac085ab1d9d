import type { Clock } from './TimeWords'

/** Minutes. */
export const HOUR = 60
export const HALF_DAY = 12 * HOUR
/** The earliest hour that each word means. The last one here counts: the 2 of a "movie night" is the morning's. */
const earliestHours: [word: RegExp, hour: number][] = [
  [/\b(?:brunch|lunch)\b/i, 8],
  [/\b(?:cinema|concert|drinks|movies?|party|pub|table for|theat(?:er|re))\b/i, 10],
  [/\b(?:breakfast|morning|wake|alarm|get up)\b/i, 3],
  [/\b(?:dinner|supper|afternoon|evening)\b/i, 12],
  [/\b(?:to)?night\b/i, 17],
]

/** Minutes from the midnight before. "At 9" can be in the morning or in the evening. */
export function chooseHours([start, end]: Clock[], text: string, isTwelveHours: boolean) {
  if (!start) return null
  const halves = halvesOf(start)
  const [first = 0, ...others] = isLater(start.minutes, text, isTwelveHours) ? halves.reverse() : halves
  if (!end) return { from: first, to: first }

  // "3-5pm" begins in the afternoon, "11-1pm" in the morning; "9 to 5" ends in the afternoon, "10pm to 2" the next day.
  const starts = end.isOpen ? [first, ...others] : halvesOf(start).reverse()
  const spans = starts.flatMap(from => halvesOf(end).map(to => ({ from, to })))
  return spans.find(({ from, to }) => from < to) ?? { from: starts[0]!, to: end.minutes + 2 * HALF_DAY }
}

const halvesOf = ({ minutes, isOpen }: Clock) => (isOpen ? [minutes, minutes + HALF_DAY] : [minutes])

/** What happens tells it. Otherwise "at 7" is in the evening for those who have a clock of twelve hours. */
function isLater(minutes: number, text: string, isTwelveHours: boolean): boolean {
  const [, hour] = earliestHours.findLast(([word]) => word.test(text)) ?? []
  if (!hour) return isTwelveHours && minutes < 8 * HOUR
  return minutes + HALF_DAY >= hour * HOUR && minutes < hour * HOUR
}
