import { SortingOptions } from '@/shared/constants'
import type { Document, ViewOptions } from '@/shared/records'
import { ORDER_STEP } from './orderBetween'

export interface OrderedPage {
  page: Document
  /** Its place in a list that is sorted by hand. */
  order: number
}

/** Each key is read once: a list can hold thousands of pages, which are compared many times. */
export function sortPages(pages: readonly Document[], listId: string, options: ViewOptions): OrderedPage[] {
  const { sortBy = SortingOptions.UPDATED_AT, sortDirection = 'desc' } = options
  if (sortBy === SortingOptions.MANUAL) return sortByHand(pages, listId)
  const direction = sortDirection === 'desc' ? -1 : 1
  const sorted =
    sortBy === SortingOptions.TITLE
      ? pages.toSorted((a, b) => direction * a.title.localeCompare(b.title))
      : sortByNumber(pages, page => direction * timeOf(page, sortBy))
  return sorted.map((page, position) => ({ page, order: (position + 1) * ORDER_STEP }))
}

/** Pages that were never moved come after the others, the newest last, where a page that is added appears too. */
function sortByHand(pages: readonly Document[], listId: string): OrderedPage[] {
  const placeOf = (page: Document) => page.viewOrder?.[listId]
  const placed = pages.filter(page => placeOf(page) !== undefined).map(page => ({ page, order: placeOf(page)! }))
  placed.sort((a, b) => a.order - b.order)

  const last = placed.at(-1)?.order ?? 0
  const others = pages.filter(page => placeOf(page) === undefined)
  const added = sortByNumber(others, page => timeOf(page, SortingOptions.CREATED_AT))
  return [...placed, ...added.map((page, position) => ({ page, order: last + (position + 1) * ORDER_STEP }))]
}

function timeOf(page: Document, field: SortingOptions): number {
  return Date.parse((page[field as keyof Document] as string | undefined) ?? '') || 0
}

function sortByNumber(pages: readonly Document[], keyOf: (page: Document) => number): Document[] {
  const keyed = pages.map(page => ({ page, key: keyOf(page) }))
  return keyed.sort((a, b) => a.key - b.key).map(({ page }) => page)
}
