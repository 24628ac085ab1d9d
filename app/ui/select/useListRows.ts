import { computed, ref, shallowRef, watch, type ShallowRef } from 'vue'
import { indexMeantBy, searchItems, sortChosenFirst, type SearchOptions } from './searchItems'
import { idsOf, type SelectId, type SelectItem, type SelectValue } from './selectItem'

interface ListOptions extends SearchOptions {
  items: SelectItem[]
  value: SelectValue
  multi: boolean
}

/** A list of thousands of issues takes seconds to draw, so more rows follow as one gets near them. */
const DRAWN_AT_ONCE = 100

/** Which rows a list shows, in which order, which of them are chosen and which one is highlighted. */
export function useListRows(options: () => ListOptions, list: Readonly<ShallowRef<HTMLElement | null>>) {
  const localValue = ref<SelectId[]>([])
  const queryString = ref('')
  const selectedIndex = ref(0)
  const sortedResults = shallowRef<SelectItem[]>([])
  const drawnCount = ref(DRAWN_AT_ONCE)

  const drawnResults = computed(() => sortedResults.value.slice(0, drawnCount.value))
  const searchResults = computed(() => searchItems(options().items, queryString.value, options()))
  const isChosen = (item: SelectItem) => localValue.value.includes(item.id)

  /** Those come first that were chosen when something was last typed. A row that is ticked now stays under the pointer. */
  let chosenBefore = idsOf(options().value)

  /** A tick, or what has finished loading, can bring new items. The highlight stays on the same one. */
  function sortResults(): void {
    const highlighted = sortedResults.value[selectedIndex.value]
    const found = searchResults.value
    sortedResults.value = options().multi ? sortChosenFirst(found, chosenBefore) : found
    const place = sortedResults.value.findIndex(({ id }) => id === highlighted?.id)
    if (place >= 0) selectedIndex.value = place
  }

  function setQuery(text: string): void {
    if (text === queryString.value) return
    queryString.value = text
    chosenBefore = localValue.value
    sortResults()
    if (text) selectedIndex.value = indexMeantBy(text, sortedResults.value, options())
    else if (!sortedResults.value[selectedIndex.value]) selectedIndex.value = 0
    drawnCount.value = selectedIndex.value + DRAWN_AT_ONCE
    showHighlighted()
  }

  function drawOnScroll(): void {
    const { scrollTop = 0, scrollHeight = 0, clientHeight = 0 } = list.value ?? {}
    if (scrollHeight - scrollTop < 3 * clientHeight) drawnCount.value = drawnResults.value.length + DRAWN_AT_ONCE
  }

  function highlight(index: number): void {
    selectedIndex.value = index
    if (index >= drawnCount.value) drawnCount.value = index + DRAWN_AT_ONCE
    showHighlighted()
  }

  function showHighlighted(): void {
    requestAnimationFrame(() => list.value?.querySelector('.highlighted')?.scrollIntoView({ block: 'nearest' }))
  }

  /** What comes before and after it can be seen too. */
  function centreHighlighted(): void {
    // Near the edge of the window an opening list only now gets its height.
    requestAnimationFrame(() => {
      const area = list.value?.getBoundingClientRect()
      const row = list.value?.querySelector('.highlighted')?.getBoundingClientRect()
      if (area && row) list.value!.scrollTop += row.top - area.top - (area.height - row.height) / 2
    })
  }

  /** Around the ends. Where no row is meant by what was typed, it begins at one of them. */
  function move(step: number): void {
    const count = sortedResults.value.length
    const from = selectedIndex.value < 0 && step < 0 ? 0 : selectedIndex.value
    if (count) highlight((from + step + count) % count)
  }

  function highlightId(id: SelectId): void {
    const index = sortedResults.value.findIndex(item => item.id === id)
    if (id === null || index === -1) return
    highlight(index)
    centreHighlighted()
  }

  watch(
    () => options().value,
    value => (localValue.value = idsOf(value)),
    { immediate: true },
  )
  watch(() => options().items, sortResults, { immediate: true })

  return {
    localValue,
    queryString,
    selectedIndex,
    sortedResults,
    drawnResults,
    isChosen,
    setQuery,
    move,
    highlightId,
    drawOnScroll,
  }
}
