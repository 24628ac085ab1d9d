import { SortingOptions } from '@/shared/constants'
import type { Document, ViewOptions } from '@/shared/records'
import { ORDER_STEP } from './orderBetween'

export interface OrderedPage {
  page: Document
  /** Its place in a list that is sorted by hand. */
  order: number
}

type Comparator = (a: Document, b: Document) => number

/** Of each list as it was last sorted. A change of a page makes a new list. */
const known = new WeakMap<readonly Document[], { order: string; sorted: OrderedPage[] }>()

export function sortPages(pages: readonly Document[], listId: string, options: ViewOptions): OrderedPage[] {
  const order = `${options.sortBy} ${options.sortDirection} ${listId}`
  let list = known.get(pages)
  if (list?.order !== order) known.set(pages, (list = { order, sorted: sort(pages, listId, options) }))
  return list.sorted
}

function sort(pages: readonly Document[], listId: string, options: ViewOptions): OrderedPage[] {
  const { sortBy = SortingOptions.UPDATED_AT, sortDirection = 'desc' } = options
  if (sortBy === SortingOptions.MANUAL) return sortByHand(pages, listId)
  const ascending = sortBy === SortingOptions.TITLE ? byTitle : byTime(sortBy)
  const compare: Comparator = sortDirection === 'desc' ? (a, b) => ascending(b, a) : ascending
  const sorted = isSorted(pages, compare) ? pages : pages.toSorted(compare)
  return sorted.map((page, position) => ({ page, order: (position + 1) * ORDER_STEP }))
}

/** Lists mostly come with the latest pages first, and are mostly shown so. */
function isSorted(pages: readonly Document[], compare: Comparator): boolean {
  for (let index = 1; index < pages.length; index++) {
    if (compare(pages[index - 1]!, pages[index]!) > 0) return false
  }
  return true
}

/** Pages that were never moved come after the others, the newest last, where a page that is added appears too. */
function sortByHand(pages: readonly Document[], listId: string): OrderedPage[] {
  const placeOf = (page: Document) => page.viewOrder?.[listId]
  const placed = pages.filter(page => placeOf(page) !== undefined).map(page => ({ page, order: placeOf(page)! }))
  placed.sort((a, b) => a.order - b.order)

  const last = placed.at(-1)?.order ?? 0
  const added = pages.filter(page => placeOf(page) === undefined).sort(byTime(SortingOptions.CREATED_AT))
  return [...placed, ...added.map((page, position) => ({ page, order: last + (position + 1) * ORDER_STEP }))]
}

function byTitle(a: Document, b: Document): number {
  return a.title.localeCompare(b.title)
}

/** Times are kept as texts that sort by themselves; to read thousands of them takes longer than all the rest. */
function byTime(field: SortingOptions): Comparator {
  const textOf = (page: Document) => (page[field as keyof Document] as string | undefined) ?? ''
  return (a, b) => {
    const first = textOf(a)
    const second = textOf(b)
    return first === second ? 0 : first < second ? -1 : 1
  }
}
