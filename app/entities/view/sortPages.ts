import { SortingOptions } from '@/shared/constants'
import { compareNames } from '@/shared/names/compareNames'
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

/** Newest first where nothing else is asked. Only within a list is there an order by hand. */
export function comparePages(
  { sortBy = SortingOptions.UPDATED_AT, sortDirection = 'desc' }: ViewOptions,
  listId = '',
): Comparator {
  if (sortBy === SortingOptions.MANUAL) return byHand(listId)
  const ascending = sortBy === SortingOptions.TITLE ? byTitle : byTime(sortBy)
  return sortDirection === 'desc' ? (a, b) => ascending(b, a) : ascending
}

function sort(pages: readonly Document[], listId: string, options: ViewOptions): OrderedPage[] {
  const compare = comparePages(options, listId)
  const sorted = isSorted(pages, compare) ? pages : pages.toSorted(compare)
  const isByHand = options.sortBy === SortingOptions.MANUAL
  let order = 0
  return sorted.map(page => {
    order = (isByHand ? page.viewOrder?.[listId] : undefined) ?? order + ORDER_STEP
    return { page, order }
  })
}

/** Lists mostly come with the latest pages first, and are mostly shown so. */
function isSorted(pages: readonly Document[], compare: Comparator): boolean {
  for (let index = 1; index < pages.length; index++) {
    if (compare(pages[index - 1]!, pages[index]!) > 0) return false
  }
  return true
}

/** Pages that were never moved come after the others, the newest last, where a page that is added appears too. */
function byHand(listId: string): Comparator {
  const placeOf = (page: Document) => page.viewOrder?.[listId] ?? Number.MAX_VALUE
  const byAge = byTime(SortingOptions.CREATED_AT)
  return (a, b) => placeOf(a) - placeOf(b) || byAge(a, b)
}

function byTitle(a: Document, b: Document): number {
  return compareNames(a.title, b.title)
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
