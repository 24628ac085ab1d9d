const EDGE = 36
const FASTEST = 14
/** Milliseconds. Whoever drags a row to its neighbour at the edge does not want to see others. */
const REST = 300

/** Scrolls for as long as something that is dragged rests near the upper or the lower edge. */
export function createEdgeScroll(scroller: () => HTMLElement | null, onScroll: () => void) {
  let speed = 0
  let frame = 0
  let start = 0

  function step(): void {
    frame = 0
    const element = scroller()
    if (!element || !speed) return
    const before = element.scrollTop
    if (performance.now() > start) element.scrollTop += speed
    if (element.scrollTop !== before) onScroll()
    frame = requestAnimationFrame(step)
  }

  function follow(clientY: number): void {
    const element = scroller()
    if (!element) return
    const { top, bottom } = element.getBoundingClientRect()
    speed = Math.round((FASTEST * (depthInEdge(clientY - (bottom - EDGE)) - depthInEdge(top + EDGE - clientY))) / EDGE)
    if (!speed || frame) return
    start = performance.now() + REST
    frame = requestAnimationFrame(step)
  }

  function stop(): void {
    speed = 0
    cancelAnimationFrame(frame)
    frame = 0
  }

  return { follow, stop }
}

function depthInEdge(pixels: number): number {
  return Math.min(Math.max(pixels, 0), EDGE)
}
