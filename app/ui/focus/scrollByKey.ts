/** Pixels of a page that are still seen on the next one. */
const OVERLAP = 40
const LINE = 40

/**
 * Scrolls as the browser would, if it knew which part of the window the keys are meant for. Answers whether there was
 * anything left to scroll.
 */
export function scrollByKey({ key, shiftKey }: KeyboardEvent, scroller: Element): boolean {
  const { clientHeight, scrollHeight, scrollTop } = scroller
  const page = clientHeight - OVERLAP
  const steps = new Map([
    [' ', page],
    ['Shift+ ', -page],
    ['PageDown', page],
    ['PageUp', -page],
    ['ArrowDown', LINE],
    ['ArrowUp', -LINE],
    ['End', scrollHeight],
    ['Home', -scrollHeight],
  ])
  scroller.scrollTop += steps.get(shiftKey ? `Shift+${key}` : key) ?? 0
  return scroller.scrollTop !== scrollTop
}
