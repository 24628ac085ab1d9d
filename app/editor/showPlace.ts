import type { EditorView } from '@tiptap/pm/view'
import { clamp, noop } from 'lodash-es'

type Box = Pick<DOMRect, 'top' | 'bottom'>

interface Place {
  /** Without it, the element itself is the place. */
  measure?: () => Box
  /** It comes to the top of the window, also if it is seen already. */
  isAtTop?: boolean
}

let letGo = noop

/**
 * Every way to a place in a text ends here: to a found word, a task, a heading or the caret. From then on it stays at its
 * height while pictures around it load, until the person does something.
 */
export function showPlace(element: Element, place: Place = {}): void {
  const { measure = () => element.getBoundingClientRect(), isAtTop = false } = place
  letGo()
  if (isAtTop) moveTo(scrollerOf(element).getBoundingClientRect().top)
  else bringIntoSight(element, measure())

  const height = measure().top
  const hold = new AbortController()
  const observer = new ResizeObserver(() => {
    if (!element.isConnected) return letGo()
    moveTo(height)
    // The keyboard of a phone can cover that height by now.
    bringIntoSight(element, measure())
  })
  observer.observe(element.closest('.ProseMirror, .read-only-editor')!)
  letGo = () => {
    hold.abort()
    observer.disconnect()
    // Otherwise the editor of a page that was left would stay in memory.
    letGo = noop
  }
  for (const act of ['keydown', 'pointerdown', 'wheel'])
    addEventListener(act, letGo, { capture: true, passive: true, signal: hold.signal })

  function moveTo(top: number): void {
    // Until its pictures have loaded, a page can be too short to scroll. So its scroller is looked up each time.
    scrollerOf(element).scrollTop += measure().top - top
  }
}

/** What is out of sight comes into the middle, and what is cut off moves by no more than what is missing. */
function bringIntoSight(element: Element, { top, bottom }: Box): void {
  const scroller = scrollerOf(element)
  const area = scroller.getBoundingClientRect()
  const cutOff = top < area.top ? top - area.top : clamp(bottom - area.bottom, 0, top - area.top)
  const isCutOff = Math.abs(cutOff) <= bottom - top
  scroller.scrollTop += isCutOff ? cutOff : (top + bottom - area.top - area.bottom) / 2
}

export function showCaret(view: EditorView): void {
  showPlace(view.dom, { measure: () => view.coordsAtPos(view.state.selection.head) })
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
