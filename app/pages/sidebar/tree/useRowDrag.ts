import { shallowRef } from 'vue'
import { usePointerDrag } from '../../lists/usePointerDrag'
import { findDrop, type TreeDrop } from './findDrop'
import type { TreeRow } from './treeRows'

interface RowDragOptions {
  area: () => HTMLElement | null
  scroller: () => HTMLElement | null
  rows: () => readonly TreeRow[]
  onStart: (row: TreeRow, press: PointerEvent) => void
  onDrop: (row: TreeRow, drop: TreeDrop) => void
  onCancel: () => void
}

/** Rows of a tree are taken to other places in it. */
export function useRowDrag({ area, scroller, rows, onStart, onDrop, onCancel }: RowDragOptions) {
  /** Where the dragged row would land. */
  const drop = shallowRef<TreeDrop | null>(null)

  const { press, endedDrag } = usePointerDrag<TreeRow>({
    scroller,
    onStart,
    onMove(row, { x, y }) {
      const place = area()?.getBoundingClientRect()
      const sight = scroller()?.getBoundingClientRect()
      const isOver = place && sight && x >= place.left && x <= place.right && y >= place.top && y <= sight.bottom
      drop.value = isOver ? findDrop(rows(), y - place.top, row.node.id) : null
    },
    onDrop: row => drop.value && onDrop(row, drop.value),
    onEnd(isCancelled) {
      drop.value = null
      if (isCancelled) onCancel()
    },
  })

  return { drop, press, endedDrag }
}
