import { onScopeDispose, shallowRef } from 'vue'
import { SearchIndex } from '@/shared/constants'
import { rowKey, type SearchRow } from './SearchRow'

export interface FoundRows {
  rows: SearchRow[]
  /** More may be found in a moment. */
  isIndexing?: boolean
  /** What is still to be found stands in texts. */
  areTitlesKnown?: boolean
  /** How many were found, where not all of them are listed. */
  total?: number
}

const INDEXING_PAUSE = 400
/** Milliseconds for which Enter, and what is typed after it, waits for something to open. */
export const LONGEST_SEARCH = 90_000

/**
 * A list that follows a changing text. One request is under way at a time, and only the answer for the newest text is
 * shown: whatever was typed in between is never asked for.
 */
export function useSearchRows(find: () => Promise<FoundRows>) {
  const results = shallowRef<SearchRow[]>([])
  const selectedIndex = shallowRef(0)
  const isIndexing = shallowRef(false)
  const total = shallowRef<number>()
  let areTitlesKnown = false
  /** Whether the list is that of the text as it is now. */
  let isShown = false
  let running: Promise<void> | null = null
  let isOutdated = false
  let isDisposed = false
  let repetition: ReturnType<typeof setTimeout> | undefined

  function refresh(): void {
    isShown = false
    selectedIndex.value = 0
    ask()
  }

  function ask(): void {
    clearTimeout(repetition)
    isOutdated = true
    running ??= askUntilCurrent().finally(() => (running = null))
  }

  async function askUntilCurrent(): Promise<void> {
    while (isOutdated && !isDisposed) {
      isOutdated = false
      const found = await find().catch((error: unknown) => console.error('The search failed', error))
      if (found && !isOutdated && !isDisposed) show(found)
    }
  }

  /** A row that the user went to stays selected while the index fills. */
  function show(found: FoundRows): void {
    const chosen = selectedIndex.value > 0 && results.value[selectedIndex.value]
    const place = chosen ? found.rows.findIndex(row => rowKey(row) === rowKey(chosen)) : 0
    selectedIndex.value = Math.max(place, 0)
    results.value = found.rows
    isShown = true
    total.value = found.total
    isIndexing.value = found.isIndexing ?? false
    areTitlesKnown = found.areTitlesKnown ?? false
    if (found.isIndexing) repetition = setTimeout(ask, INDEXING_PAUSE)
  }

  /**
   * Enter right after the last letter means the list of the whole text. Where that offers a new page already, it means
   * this, and not another page that is found later. Only one of the same name is not made a second time.
   */
  async function selectedRow(): Promise<SearchRow | undefined> {
    const shown = isShown ? results.value[selectedIndex.value] : undefined
    const offer = shown?.searchIndexType === SearchIndex.NEW_DOCUMENT ? shown : undefined
    await running
    while (isIndexing.value && !areTitlesKnown && !isFound(offer) && !isDisposed) {
      await new Promise(resolve => setTimeout(resolve, INDEXING_PAUSE))
      ask()
      await running
    }
    return offer ? (namesakeOf(offer) ?? offer) : results.value[selectedIndex.value]
  }

  /** Until all titles are known, a page is not made a second time only because nothing else was found. */
  function isFound(offer?: SearchRow): boolean {
    if (offer) return Boolean(namesakeOf(offer))
    const [first] = results.value
    return selectedIndex.value > 0 || Boolean(first && first.searchIndexType !== SearchIndex.NEW_DOCUMENT)
  }

  function namesakeOf(offer: SearchRow): SearchRow | undefined {
    const name = nameOf(offer)
    return results.value.find(row => row.searchIndexType !== SearchIndex.NEW_DOCUMENT && nameOf(row) === name)
  }

  onScopeDispose(() => {
    isDisposed = true
    clearTimeout(repetition)
  })
  return { results, total, selectedIndex, isIndexing, refresh, selectedRow }
}

const nameOf = ({ title }: SearchRow) => title.trim().toLowerCase()

/** The selection goes round at both ends. */
export function stepThrough(rows: readonly unknown[], index: number, step: 1 | -1): number {
  if (index < 0) return step === 1 && rows.length > 0 ? 0 : -1
  return rows.length > 0 ? (index + step + rows.length) % rows.length : 0
}
