import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { clamp, noop, once } from 'lodash-es'
import { scrollerOf } from './showPlace'

/** Pixels per millisecond: right beyond the edge, and how much more for each pixel further out. */
const SLOWEST = 2
const FASTER = 1 / 12
/** Pixels by which a hand may leave the text while it clicks at its edge. */
const TREMBLE = 2

/**
 * While a button is down, the page scrolls only if the pointer is above or below what can be seen of it, and for as long as
 * it stays there. Code scrolls sideways in the same way. The engine would scroll at each press and move until there is room
 * below the selection, as for those who write, and the text would slip away under the pointer.
 */
export const ScrollWhilePressed = Extension.create({
  name: 'scrollWhilePressed',

  addProseMirrorPlugins() {
    /** Aborted once the button is up. */
    let press: AbortSignal | undefined
    let stayUnderPointer = noop
    return [
      new Plugin({
        key: new PluginKey('scrollWhilePressed'),
        props: {
          handleScrollToSelection() {
            if (press?.aborted !== false) return false
            stayUnderPointer()
            return true
          },
          handleDOMEvents: {
            mousedown(view, event) {
              if (event.button !== 0) return
              const target = event.target as Element
              // A selection that begins in a table stays there.
              press = followPointer(target.closest<HTMLElement>('table') ?? view.dom, target.closest('pre'))
              stayUnderPointer = holdLine(view, event)
            },
          },
        },
      }),
    ]
  },
})

/**
 * When the caret leaves an empty line, the engine can draw the lines below that anew. The browser then loses the place to
 * which the page is scrolled, and the second click would hit another word.
 */
function holdLine(view: EditorView, { clientX: left, clientY: top }: MouseEvent): () => void {
  const position = view.posAtCoords({ left, top })?.pos
  if (position === undefined) return noop
  const heightOfLine = () => view.coordsAtPos(position).top
  const height = heightOfLine()
  return once(() => void (scrollerOf(view.dom).scrollTop += heightOfLine() - height))
}

/** Scrolls no further than to the end of this text, and sideways the code in which the press was. */
function followPointer(text: HTMLElement, code: Element | null): AbortSignal {
  const scroller = scrollerOf(text)
  const press = new AbortController()
  const { signal } = press
  const release = () => press.abort()
  let pointer = { clientX: 0, clientY: 0 }
  /** 0 while nothing scrolls. */
  let scrolledAt = 0
  const boxes = () => ({ all: text.getBoundingClientRect(), seen: scroller.getBoundingClientRect() })

  function move(event: MouseEvent): void {
    if (event.buttons === 0) return release()
    if (!event.isTrusted) return
    // The press moves the caret, and the engine may have drawn the code anew.
    if (code?.isConnected === false) code = (event.target as Element).closest('pre')
    pointer = event
    if (!isBeyond()) return
    event.stopImmediatePropagation()
    select()
    if (scrolledAt === 0) requestAnimationFrame(scroll)
    scrolledAt ||= event.timeStamp
  }

  const isBeyond = () => pixelsBelow() !== 0 || pixelsBeside() !== 0

  /** How far the pointer is below what can be seen. Negative above it. */
  function pixelsBelow(): number {
    const { top, bottom } = boxes().seen
    return pointer.clientY - clamp(pointer.clientY, top - TREMBLE, bottom + TREMBLE)
  }

  /** How far it is to the right of the text, or of the code. Negative to its left. */
  function pixelsBeside(): number {
    const { left, right } = (code ?? text).getBoundingClientRect()
    return pointer.clientX - clamp(pointer.clientX, left, right)
  }

  /** Lets the engine select up to the nearest place that can be seen. */
  function select(): void {
    const { all, seen } = boxes()
    const { left, right } = (code ?? text).getBoundingClientRect()
    const clientX = clamp(pointer.clientX, left + 1, right - 1)
    const clientY = clamp(pointer.clientY, Math.max(all.top, seen.top) + 1, Math.min(all.bottom, seen.bottom) - 1)
    const place = document.elementFromPoint(clientX, clientY) ?? text
    place.dispatchEvent(new MouseEvent('mousemove', { bubbles: true, buttons: 1, clientX, clientY }))
  }

  function scroll(now: number): void {
    const time = now - scrolledAt
    scrolledAt = !signal.aborted && isBeyond() ? now : 0
    if (scrolledAt === 0) return
    const { all, seen } = boxes()
    const step = (pixels: number) => (Math.sign(pixels) * SLOWEST + pixels * FASTER) * time
    const [highest, lowest] = [Math.min(0, all.top - seen.top), Math.max(0, all.bottom - seen.bottom)]
    scroller.scrollTop += clamp(step(pixelsBelow()), highest, lowest)
    if (code) code.scrollLeft += step(pixelsBeside())
    select()
    requestAnimationFrame(scroll)
  }

  window.addEventListener('mousemove', move, { signal, capture: true })
  window.addEventListener('mouseup', release, { signal })
  // From then on the browser moves what is dragged, and tells of no release.
  window.addEventListener('dragstart', release, { signal })
  return signal
}
