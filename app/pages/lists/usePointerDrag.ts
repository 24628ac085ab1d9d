import { onBeforeUnmount } from 'vue'
import { hasSlippedOnly } from '@/ui/steadyClicks'
import { createEdgeScroll } from './createEdgeScroll'

interface PointerDragOptions<Item> {
  /** Scrolls while the pointer rests near its edges. */
  scroller: () => HTMLElement | null
  onStart: (item: Item, press: PointerEvent) => void
  /** The pointer, or what lies under it, has moved. */
  onMove?: (item: Item, pointer: { x: number; y: number }) => void
  onDrop?: (item: Item) => void
  /** Called after every drag, and after `onDrop`. */
  onEnd: (isCancelled: boolean) => void
}

/** A press that leaves its row becomes a drag, until the release or Escape. */
export function usePointerDrag<Item>({ scroller, onStart, onMove, onDrop, onEnd }: PointerDragOptions<Item>) {
  let pressed: { item: Item; event: PointerEvent; row: Element } | null = null
  let isDragging = false
  let pointer = { x: 0, y: 0 }
  const edgeScroll = createEdgeScroll(scroller, () => pressed && onMove?.(pressed.item, pointer))

  function press(item: Item, event: PointerEvent): void {
    if (event.button !== 0) return
    pressed = { item, event, row: event.currentTarget as Element }
    window.addEventListener('pointermove', move)
    window.addEventListener('pointerup', release)
    window.addEventListener('pointercancel', cancel)
    window.addEventListener('keydown', cancelOnEscape, { capture: true })
  }

  function move(moved: PointerEvent): void {
    if (!pressed) return
    const { item, event, row } = pressed
    const { clientX, clientY } = moved
    if (!isDragging) {
      if (hasSlippedOnly(event, moved) || row.contains(moved.target as Node)) return
      isDragging = true
      onStart(item, event)
    }
    pointer = { x: clientX, y: clientY }
    edgeScroll.follow(clientY)
    onMove?.(item, pointer)
  }

  function release(): void {
    if (isDragging && pressed) onDrop?.(pressed.item)
    end(false)
  }

  function cancel(): void {
    end(true)
  }

  function cancelOnEscape(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || !isDragging) return
    event.preventDefault()
    event.stopPropagation()
    cancel()
  }

  function end(isCancelled: boolean): void {
    if (!pressed) return
    pressed = null
    edgeScroll.stop()
    window.removeEventListener('pointermove', move)
    window.removeEventListener('pointerup', release)
    window.removeEventListener('pointercancel', cancel)
    window.removeEventListener('keydown', cancelOnEscape, { capture: true })
    if (isDragging) onEnd(isCancelled)
    // Later than the click that the browser makes of this release, and for which `endedDrag` has to be true.
    setTimeout(() => (isDragging = false))
  }
  onBeforeUnmount(cancel)

  /** Whether a click is only the end of a drag, and means nothing. */
  const endedDrag = (): boolean => isDragging

  return { press, endedDrag }
}
