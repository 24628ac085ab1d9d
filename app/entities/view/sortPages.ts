import { SortingOptions } from '@/shared/constants'
import { compareTitles } from '@/shared/names/compareNames'
import type { Document, ViewOptions } from '@/shared/records'

type Comparator = (a: Document, b: Document) => number

/**
 * The last result for each list, since sorting thousands of pages takes time. A change of a page makes a new list, so a
 * result is never out of date.
 */
const known = new WeakMap<readonly Document[], { order: string; sorted: readonly Document[] }>()

export function sortPages(pages: readonly Document[], listId: string, options: ViewOptions): readonly Document[] {
  const order = `${options.sortBy} ${options.sortDirection} ${listId}`
  let list = known.get(pages)
  if (list?.order !== order) {
    const compare = comparePages(options, listId)
    list = { order, sorted: isSorted(pages, compare) ? pages : pages.toSorted(compare) }
    known.set(pages, list)
  }
  return list.sorted
}

/**
 * The newest pages come first unless the options say otherwise. Among equals the title decides. An order by hand belongs
 * to one list, and needs its id.
 */
export function comparePages(
  { sortBy = SortingOptions.UPDATED_AT, sortDirection = 'desc' }: ViewOptions,
  listId = '',
): Comparator {
  if (sortBy === SortingOptions.MANUAL) return byHand(listId)
  const ascending = sortBy === SortingOptions.TITLE ? compareTitles : byTime(sortBy)
  return sortDirection === 'desc'
    ? (a, b) => ascending(b, a) || compareTitles(a, b)
    : (a, b) => ascending(a, b) || compareTitles(a, b)
}

/** Looked at first: most lists come in the order in which they are shown. */
function isSorted(pages: readonly Document[], compare: Comparator): boolean {
  for (let index = 1; index < pages.length; index++) {
    if (compare(pages[index - 1]!, pages[index]!) > 0) return false
  }
  return true
}

/** Pages that were never moved come after the others, the oldest first, so that a new page appears at the end. */
function byHand(listId: string): Comparator {
  const placeOf = (page: Document) => page.viewOrder?.[listId] ?? Number.MAX_VALUE
  const byAge = byTime(SortingOptions.CREATED_AT)
  return (a, b) => placeOf(a) - placeOf(b) || byAge(a, b) || compareTitles(a, b)
}

/**
 * Times are texts such as "2024-03-05T09:00:00Z", which sort as they are. Turning thousands of them into dates would
 * take longer than all the rest.
 */
function byTime(field: SortingOptions): Comparator {
  const textOf = (page: Document) => (page[field as keyof Document] as string | undefined) ?? ''
  return (a, b) => {
    const first = textOf(a)
    const second = textOf(b)
    return first === second ? 0 : first < second ? -1 : 1
  }
}
