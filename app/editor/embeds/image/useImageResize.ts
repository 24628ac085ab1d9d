import { clamp } from 'lodash-es'
import { ref } from 'vue'
import { rafThrottle } from '@/shared/timing'

const MINIMUM_WIDTH = 150

/** Changes the width of an image by dragging its edge. A click on the edge resets it. */
export function useImageResize(row: () => HTMLElement, store: (width: number | null) => void) {
  const temporaryWidth = ref<number | null>(null)
  const inNextFrame = rafThrottle(run => requestAnimationFrame(run))

  function startResize({ button, pointerId, clientX: pressedAt, currentTarget }: PointerEvent): void {
    if (button !== 0) return
    const handle = currentTarget as HTMLElement
    const { left, width: widest } = row().getBoundingClientRect()
    // The distance from the pointer to the edge. Without it the edge would jump to the pointer.
    const grip = handle.parentElement!.getBoundingClientRect().right - pressedAt
    const drag = new AbortController()
    let width: number | null = null

    function move({ clientX }: PointerEvent): void {
      if (width === null && clientX === pressedAt) return
      width = Math.round(clamp(clientX + grip - left, Math.min(MINIMUM_WIDTH, widest), widest))
      inNextFrame(() => drag.signal.aborted || (temporaryWidth.value = width))
    }
    function end({ type }: PointerEvent): void {
      drag.abort()
      if (type === 'pointerup') store(width)
      temporaryWidth.value = null
    }

    handle.setPointerCapture(pointerId)
    handle.addEventListener('pointermove', move, drag)
    handle.addEventListener('pointerup', end, drag)
    handle.addEventListener('pointercancel', end, drag)
  }

  return { temporaryWidth, startResize }
}
