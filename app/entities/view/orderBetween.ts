/** The distance between two neighbours, so that others fit between them. */
export const ORDER_STEP = 500

/** An order between two neighbours, either of which may be missing; null when there is no room for one. */
export function orderBetween(previous: number | null, next: number | null): number | null {
  if (previous === null && next === null) return ORDER_STEP
  if (next === null) return previous! + ORDER_STEP || ORDER_STEP
  // 0 means that there is no order.
  if (previous === null) return next - ORDER_STEP || -ORDER_STEP
  const middle = (previous + next) / 2 || (previous + 2 * next) / 3
  return previous < middle && middle < next ? middle : null
}
