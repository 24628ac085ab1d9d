let running = 0

/** Scrolls until the element is in the middle. A scroll that is still running is given up for the new one. */
export function scrollIntoMiddle(element: Element, duration: number, onEnd: () => void): void {
  const scroller = scrollerOf(element)
  const area = scroller.getBoundingClientRect()
  const { top, height } = element.getBoundingClientRect()
  const start = scroller.scrollTop
  const distance = top + height / 2 - (area.top + area.height / 2)
  const isMotionReduced = matchMedia('(prefers-reduced-motion: reduce)').matches
  const began = performance.now()
  const thisScroll = ++running

  const step = (now: number) => {
    if (thisScroll !== running) return
    const progress = isMotionReduced ? 1 : Math.min(1, Math.max(0, now - began) / duration)
    scroller.scrollTop = start + distance * (1 - (1 - progress) ** 3)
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
