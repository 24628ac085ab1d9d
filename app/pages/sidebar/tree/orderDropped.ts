import { ORDER_STEP, orderBetween } from '@/entities/view/orderBetween'

interface Ordered {
  id: string
  /** 0 or none: nobody has given it a place yet. */
  order?: number | null
}

/**
 * The orders to be stored when an entry comes to lie at an index among its new siblings. Usually that is its own alone.
 * The others get one too when some have none, since those would lie elsewhere after the next start.
 */
export function orderDropped(siblings: readonly Ordered[], droppedId: string, index: number) {
  const isSettled = siblings.every(({ order }) => order)
  const neighbour = (position: number) => siblings[position]?.order ?? null
  const order = isSettled ? orderBetween(neighbour(index - 1), neighbour(index)) : null
  if (order !== null) return [{ id: droppedId, order }]

  return siblings
    .toSpliced(index, 0, { id: droppedId })
    .map(({ id, order: stored }, position) => ({ id, stored, order: (position + 1) * ORDER_STEP }))
    .filter(change => change.order !== change.stored)
    .map(({ id, order: changed }) => ({ id, order: changed }))
}
