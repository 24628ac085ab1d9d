let running = 0

/** Moves the element into the middle of what scrolls it. A newer scroll takes the place of one that still runs. */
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

/** Tables and code scroll sideways, which gives them both kinds of overflow. */
function scrollerOf(element: Element): Element {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    const isTaller = parent.scrollHeight > parent.clientHeight
    if (isTaller && /auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent
  }
  return document.documentElement
}
