import { computed, inject, shallowRef, watch } from 'vue'
import { useServices } from '@/services'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import { getNextViableIndex } from './nextRow'
import type { PageListRow } from '@/entities/view/PageListRow'

/** So many rows at the head of the list. When one of them is selected, the list is scrolled to its very top. */
const FIRST_ROWS = 3
const BELOW_LAST = 64
const ROW = 32
const SELECTION = 'page-list-selection'

/** The row on which the keys act. */
export function useListSelection(rows: () => readonly PageListRow[], scroller: () => HTMLElement | null) {
  const { dropdown } = useServices()
  const setPosition = inject(TabInjectionKeys.SET_SCROLL_POSITION)!
  const selectedId = shallowRef('')
  /** Whoever comes back from a page goes on where they opened it. */
  const selectionIndex = shallowRef(inject(TabInjectionKeys.GET_SCROLL_POSITION)!(SELECTION) ?? 0)
  watch(selectionIndex, index => setPosition(index, SELECTION))

  /** None when the list has changed under the selection, until the arrows move it again. */
  const selectedRow = computed(() => {
    const row = rows()[selectionIndex.value]
    return row && row.key === selectedId.value ? row : null
  })
  /** When a page goes to another section, the arrows go on below what stood above it. */
  watch(rows, (now, before) => {
    const former = before[selectionIndex.value]
    const row = now.find(({ key }) => key === selectedId.value)
    if (row?.key !== former?.key || row?.groupId === former?.groupId) return
    clearSelection()
    const above = new Set(before.slice(0, selectionIndex.value).map(({ key }) => key))
    selectionIndex.value = now.findLastIndex(({ key }) => above.has(key)) + 1
  })

  function clearSelection(): void {
    selectedId.value = ''
  }

  function select(row: PageListRow): void {
    selectedId.value = row.key
    selectionIndex.value = rows().indexOf(row)
  }

  function handleArrows(key: 'ArrowUp' | 'ArrowDown', jumpsToSection = false): void {
    dropdown.hide('page-row-preview')
    const step = key === 'ArrowUp' ? -1 : 1
    const next = getNextViableIndex(rows(), selectedId.value, selectionIndex.value, step, jumpsToSection)
    const row = rows()[next]
    if (!row?.isSelectable) return
    selectionIndex.value = next
    selectedId.value = row.key
    // The list gets the focus. A button that was clicked before would otherwise take the next Enter.
    scroller()?.focus({ preventScroll: true })
    scrollTo(row, next, key === 'ArrowDown')
  }

  function scrollTo({ y, height }: PageListRow, position: number, isDown: boolean): void {
    const element = scroller()
    if (!element) return
    const { clientHeight, scrollTop } = element
    if (y >= scrollTop && y + height <= scrollTop + clientHeight) return
    const isLast = position === rows().length - 1
    const besideEdge = isDown ? y - clientHeight + ROW : y
    element.scrollTop = position < FIRST_ROWS ? 0 : isLast ? y + BELOW_LAST : besideEdge
  }

  return { selectedId, selectedRow, select, clearSelection, handleArrows }
}
