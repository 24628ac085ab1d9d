/** Clocks are set right by a moment now and then. */
const TOLERANCE = 5 * 60_000

/** 0 for a time that is yet to come: it was taken while the clock ran ahead, and nothing would happen until then. */
export function timeOfRun(time: number | null | undefined, now = Date.now()): number {
  return time && time < now + TOLERANCE ? time : 0
}
