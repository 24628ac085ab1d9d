import type { Clock } from './TimeWords'

/** Minutes. */
export const HOUR = 60
export const HALF_DAY = 12 * HOUR
/** Nobody makes an appointment for an earlier hour of the morning without saying so. */
const FIRST_MORNING_HOUR = 8 * HOUR
/** The earliest hour that each word means: the 8 of a "movie night" is the evening's, and its 2 the morning's. */
const earliestHours: [word: RegExp, hour: number][] = [
  [/\b(?:breakfast|morning|wake|alarm|get up)\b/i, 3],
  [/\b(?:brunch|lunch)\b/i, 8],
  [/\b(?:dinner|supper|afternoon|evening)\b/i, 12],
  [/\b(?:to)?night\b/i, 17],
]

/** Minutes from the midnight before. "At 9" can be in the morning or in the evening. */
export function chooseHours([start, end]: Clock[], text: string, isTwelveHours: boolean) {
  if (!start) return null
  const isInAfternoon = start.isOpen && isLater(start.minutes, text, isTwelveHours)
  const [first = 0, ...others] = isInAfternoon ? halvesOf(start).reverse() : halvesOf(start)
  if (!end) return { from: first, to: first }

  // "3-5pm" begins in the afternoon, "11-1pm" in the morning; "9 to 5" ends in the afternoon, "10pm to 2" the next day.
  const starts = end.isOpen ? [first, ...others] : halvesOf(start).reverse()
  const spans = starts.flatMap(from => halvesOf(end).map(to => ({ from, to })))
  return spans.find(({ from, to }) => from < to) ?? { from: starts[0]!, to: end.minutes + 2 * HALF_DAY }
}

const halvesOf = ({ minutes, isOpen }: Clock) => (isOpen ? [minutes, minutes + HALF_DAY] : [minutes])

/** What happens tells whether "at 8" is in the morning, or else the clock that somebody uses. */
function isLater(minutes: number, text: string, isTwelveHours: boolean): boolean {
  const halves = earliestHours
    .filter(([word]) => word.test(text))
    .map(([, hour]) => minutes + HALF_DAY >= hour * HOUR && minutes < hour * HOUR)
  const isClear = halves.length > 0 && halves.every(half => half === halves[0])
  return isClear ? halves[0]! : isTwelveHours && minutes < FIRST_MORNING_HOUR
}
