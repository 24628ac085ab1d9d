/**
 * Names the bytes that an image has from now on. Of two that devices bring back after a backup was put back, the later
 * one counts.
 */
export function createDataStamp(): string {
  return `${new Date().toISOString()} ${crypto.randomUUID()}`
}

/** Those of earlier versions have no time, and come before all others. */
export function isLaterStamp(stamp: string | null | undefined, other: string | null | undefined): boolean {
  const [time, otherTime] = [timeOf(stamp), timeOf(other)]
  return time === otherTime ? (stamp ?? '') > (other ?? '') : time > otherTime
}

function timeOf(stamp: string | null | undefined): string {
  return /^(\S+) /.exec(stamp ?? '')?.[1] ?? ''
}
