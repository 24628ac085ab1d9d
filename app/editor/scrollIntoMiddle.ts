let running = 0

/**
 * Scrolls until the element is in the middle, or what `measure` finds in it. A scroll that is still running is given up
 * for the new one.
 */
export function scrollIntoMiddle(
  element: Element,
  duration: number,
  onEnd: () => void,
  measure: () => Pick<DOMRect, 'top' | 'bottom'> = () => element.getBoundingClientRect(),
): void {
  const isMotionReduced = matchMedia('(prefers-reduced-motion: reduce)').matches
  const began = performance.now()
  const thisScroll = ++running
  let share = 1

  const step = (now: number) => {
    if (thisScroll !== running) return
    if (!element.isConnected) return onEnd()
    const progress = isMotionReduced ? 1 : Math.min(1, Math.max(0, now - began) / duration)
    const shareLeft = (1 - progress) ** 3
    // Measured anew in every frame, since pictures above may still get their height.
    const scroller = scrollerOf(element)
    const [area, { top, bottom }] = [scroller.getBoundingClientRect(), measure()]
    scroller.scrollTop += ((top + bottom - area.top - area.bottom) / 2) * (1 - shareLeft / share)
    share = shareLeft
    if (progress < 1) requestAnimationFrame(step)
    else onEnd()
  }
  requestAnimationFrame(step)
}

/**
 * The nearest ancestor that scrolls up and down. Tables and code only scroll sideways, though their style allows both.
 */
export function scrollerOf(element: Element): Element {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    const isTaller = parent.scrollHeight > parent.clientHeight
    if (isTaller && /auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent
  }
  return document.documentElement
}
