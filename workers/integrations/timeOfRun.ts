/** Milliseconds. Clocks are set right by a moment now and then. */
const TOLERANCE = 5 * 60_000

/** The time of the last run. 0 if it lies in the future: the clock ran ahead, and nothing would run until then. */
export function timeOfRun(time: number | null | undefined, now = Date.now()): number {
  return time && time < now + TOLERANCE ? time : 0
}
