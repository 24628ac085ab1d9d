/** A moment in the middle fifth between two, so that many clients don't come back at the same time. */
export function jitter(low: number, high: number): number {
  return low + (0.4 + Math.random() * 0.2) * (high - low)
}
