import { onBeforeUnmount, shallowRef } from 'vue'
import { createEdgeScroll } from '../../lists/createEdgeScroll'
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

/** So far a pressed pointer may tremble before it drags. */
const TREMBLE = 4

/** Takes hold of a row when the pointer moves away with it, and tells where it would land. */
export function useRowDrag({ area, scroller, rows, onStart, onDrop, onCancel }: RowDragOptions) {
  const drop = shallowRef<TreeDrop | null>(null)
  let pressed: { row: TreeRow; event: PointerEvent } | null = null
  let isDragging = false
  let pointer = { x: 0, y: 0 }
  const edgeScroll = createEdgeScroll(scroller, look)

  function press(row: TreeRow, event: PointerEvent): void {
    isDragging = false
    if (event.button !== 0) return
    pressed = { row, event }
    window.addEventListener('pointermove', move)
    window.addEventListener('pointerup', release)
    window.addEventListener('keydown', cancelOnEscape, { capture: true })
  }

  function move(event: PointerEvent): void {
    if (!pressed) return
    const start = pressed.event
    if (!isDragging && Math.hypot(event.clientX - start.clientX, event.clientY - start.clientY) <= TREMBLE) return
    if (!isDragging) {
      isDragging = true
      onStart(pressed.row, start)
    }
    pointer = { x: event.clientX, y: event.clientY }
    edgeScroll.follow(pointer.y)
    look()
  }

  function look(): void {
    const place = area()?.getBoundingClientRect()
    const sight = scroller()?.getBoundingClientRect()
    if (!pressed || !place || !sight) return
    const isOver =
      pointer.x >= place.left && pointer.x <= place.right && pointer.y >= place.top && pointer.y <= sight.bottom
    drop.value = isOver ? findDrop(rows(), pointer.y - place.top, pressed.row.node.id) : null
  }

  function release(): void {
    if (isDragging && pressed && drop.value) onDrop(pressed.row, drop.value)
    end()
  }

  function cancelOnEscape(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || !isDragging) return
    event.preventDefault()
    event.stopPropagation()
    end()
    onCancel()
  }

  function end(): void {
    pressed = null
    drop.value = null
    edgeScroll.stop()
    window.removeEventListener('pointermove', move)
    window.removeEventListener('pointerup', release)
    window.removeEventListener('keydown', cancelOnEscape, { capture: true })
  }
  onBeforeUnmount(end)

  /** The release at the end of a drag is no click on what lies there. */
  const endedDrag = () => isDragging

  return { drop, press, endedDrag }
}
