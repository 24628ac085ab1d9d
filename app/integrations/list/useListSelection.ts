import { computed, shallowRef, watch, type Ref } from 'vue'

export interface SelectableRow {
  key: string
  isSelectable?: boolean
  /** It begins a section. */
  isHeader?: boolean
}

/** The selected row of a list of issues, which keys and pointer move. */
export function useListSelection<Row extends SelectableRow>(
  rows: Readonly<Ref<readonly Row[]>>,
  scrollToKey: (key: string) => void,
) {
  const selectedId = shallowRef<string | null>(null)
  const selectionIndex = computed(() => rows.value.findIndex(({ key }) => key === selectedId.value))
  const selectedRow = computed<Row | undefined>(() => rows.value[selectionIndex.value])
  let pointer = ''

  function find(from: number, step: 1 | -1, fits: (row: Row) => boolean = () => true): Row | undefined {
    for (let index = from, row; (row = rows.value[index]); index += step) {
      if (row.isSelectable && fits(row)) return row
    }
  }

  /** The first move selects the first issue. There is no way round the ends. */
  function handleArrows(key: 'ArrowUp' | 'ArrowDown', jumpsSection = false): void {
    const step = key === 'ArrowUp' ? -1 : 1
    const next = selectedRow.value
      ? find(selectionIndex.value + step, step, row => !jumpsSection || Boolean(row.isHeader))
      : (find(0, 1, row => !row.isHeader) ?? find(0, 1))
    leaveButton()
    if (!next) return
    selectedId.value = next.key
    scrollToKey(next.key)
  }

  /** Rows that scroll by under a resting pointer are not selected. */
  function handleMouseMove({ screenX, screenY }: MouseEvent, row: Row): void {
    const place = `${screenX} ${screenY}`
    if (place !== pointer && row.isSelectable) {
      leaveButton()
      selectedId.value = row.key
    }
    pointer = place
  }

  // A row that leaves the list hands the selection to its neighbour.
  watch(selectionIndex, (index, previous) => {
    if (index >= 0 || selectedId.value === null) return
    selectedId.value = (find(previous, 1) ?? find(rows.value.length - 1, -1))?.key ?? null
  })

  return { selectedId, selectedRow, handleArrows, handleMouseMove }
}

/** A button that was clicked before would take Space and Enter from the row. An open menu keeps them. */
function leaveButton(): void {
  const focused = document.activeElement
  if (focused instanceof HTMLButtonElement && !focused.closest('[role="menu"]')) focused.blur()
}
