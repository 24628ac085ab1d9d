import { computed, shallowRef, watch, type Ref } from 'vue'

export interface ListRow {
  key: string
  /** In pixels. */
  height: number
  /** Begins a section. Every other row is an issue. */
  section?: { collapsed: boolean }
}

/** What a `VirtualList` offers to the tab around it. */
export interface IssueList<Row extends ListRow> {
  selectedRow?: Row
  handleArrows(key: 'ArrowUp' | 'ArrowDown', jumpsSection?: boolean): void
  /** Selects the first issue. */
  enter(): void
  /** Brings the selected row into sight. */
  reveal(): void
  scrollToTop(): void
}

/** The selected row of a list of issues, which keys and pointer move. */
export function useListSelection<Row extends ListRow>(
  rows: Readonly<Ref<readonly Row[]>>,
  isStop: (row: Row) => boolean,
) {
  const selectedId = shallowRef<string | null>(null)
  const selectionIndex = computed(() => rows.value.findIndex(({ key }) => key === selectedId.value))
  const selectedRow = computed<Row | undefined>(() => rows.value[selectionIndex.value])
  let pointer = ''

  /** The first move selects the first issue. There is no way round the ends. */
  function move(key: 'ArrowUp' | 'ArrowDown', jumpsSection = false): void {
    const fits = (row: Row) => (jumpsSection ? row.section !== undefined : isStop(row))
    const { value: index } = selectionIndex
    const next =
      index === -1
        ? (rows.value.find(({ section }) => !section) ?? rows.value[0])
        : key === 'ArrowDown'
          ? rows.value.find((row, other) => other > index && fits(row))
          : rows.value.findLast((row, other) => other < index && fits(row))
    if (next) selectedId.value = next.key
  }

  /** Rows that scroll by under a pointer that does not move are not selected. */
  function follow({ screenX, screenY }: MouseEvent, { key }: Row): void {
    const place = `${screenX} ${screenY}`
    if (place !== pointer) {
      leaveButton()
      selectedId.value = key
    }
    pointer = place
  }

  // A row that leaves the list hands the selection to its neighbour.
  watch(selectionIndex, (index, previous) => {
    if (index < 0 && selectedId.value !== null)
      selectedId.value = (rows.value[previous] ?? rows.value.at(-1))?.key ?? null
  })

  return { selectedId, selectedRow, move, follow }
}

/**
 * Takes the focus from a button that was clicked before, which would get Space and Enter in place of the row. Buttons
 * of an open menu keep it.
 */
function leaveButton(): void {
  const focused = document.activeElement
  if (focused instanceof HTMLButtonElement && !focused.closest('[role="menu"]')) focused.blur()
}
