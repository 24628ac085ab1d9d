import { computed, shallowRef } from 'vue'
import { hasModifier } from '@/ui/focus/fields'
import { returnToText } from '@/ui/focus/writing'
import type { MyDayPanelItem } from './usePanelItems'

interface TimelineRows {
  items: () => readonly MyDayPanelItem[]
  /** The row on which the keys begin. */
  first: () => MyDayPanelItem | undefined
  reveal: (row: MyDayPanelItem) => void
  /** Does what a click on the row does. */
  press: (row: MyDayPanelItem) => void
  showMenu: (row: MyDayPanelItem) => void
}

/**
 * Arrow keys for the timeline. Its days have no end, so Tab leads past them: the list itself has the focus, and names
 * the row on which the keys act.
 */
export function useTimelineKeys({ items, first, reveal, press, showMenu }: TimelineRows) {
  const activeRef = shallowRef<string | null>(null)
  const activeRow = computed(() => items().find(({ ref }) => ref === activeRef.value))

  function activate(row: MyDayPanelItem | undefined): void {
    if (!row) return
    activeRef.value = row.ref
    reveal(row)
  }

  function enter(): void {
    activate(activeRow.value ?? first())
  }

  function rowAfter(key: string): MyDayPanelItem | undefined {
    const rows = items()
    const index = activeRow.value ? rows.indexOf(activeRow.value) : -1
    const isDay = ({ entry }: MyDayPanelItem) => !entry
    if (key === 'ArrowDown') return rows[index + 1]
    if (key === 'ArrowUp') return rows[index - 1]
    if (key === 'PageDown') return rows.slice(index + 1).find(isDay)
    if (key === 'PageUp') return rows.slice(0, Math.max(index, 0)).findLast(isDay)
    return key === 'Home' ? first() : undefined
  }

  function handleKey(event: KeyboardEvent): void {
    const { key, shiftKey } = event
    const row = activeRow.value
    const next = hasModifier(event) ? undefined : rowAfter(key)
    if (next) activate(next)
    else if (row && (key === 'ContextMenu' || (shiftKey && key === 'F10'))) showMenu(row)
    else if (row && event.target === event.currentTarget && (key === 'Enter' || key === ' ')) press(row)
    else if (key !== 'Escape' || !returnToText()) return
    event.preventDefault()
  }

  return { activeRef, activeRow, enter, handleKey }
}
