import type { Document } from '@/shared/records'
import { orderBetween } from './orderBetween'

/**
 * The places that are stored when a page is dropped at an index among the others of its section, by page id. Mostly that
 * is its own place alone. Pages that were never moved come last, so those in front of it get places too.
 */
export function placeDropped(
  others: readonly Document[],
  droppedId: string,
  index: number,
  listId: string,
): Map<string, number> {
  const rows = others.map(({ id, viewOrder }) => ({ id, place: viewOrder?.[listId] ?? null }))
  rows.splice(index, 0, { id: droppedId, place: null })
  const changed = new Map<string, number>()
  let previous: number | null = null
  for (const [at, { id, place }] of rows.entries()) {
    if (place === null && at > index) break
    if (place !== null && (previous === null || place > previous)) {
      previous = place
      continue
    }
    const next = at === index ? (rows[at + 1]?.place ?? null) : null
    previous = orderBetween(previous, next) ?? orderBetween(previous, null)!
    changed.set(id, previous)
  }
  return changed
}
