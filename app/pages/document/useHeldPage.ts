import { computed, shallowReactive, watch } from 'vue'
import { useServices } from '@/services'

/** What is drawn at the moment, and since when. */
const DRAWING = 'drawnPage'
/** Milliseconds. By then a page stands there, with its drawings. */
const LONGEST_DRAWING = 10_000

/** Each is shown only when the person asks for it. */
let heldPages: Set<string> | undefined
let drawing: ReturnType<typeof setTimeout> | undefined

/**
 * A page that held up the window last time must not do so again at every start. It is noted while it is drawn, and a window
 * that stands still until somebody ends it leaves that note.
 */
export function useHeldPage(pageId: () => string) {
  const { appStorage } = useServices()
  const forget = () => appStorage.delete(DRAWING)
  const held = (heldPages ??= shallowReactive(findHeld()))

  function findHeld(): Set<string> {
    // The host does not always hear the last words of a page that goes.
    window.addEventListener('beforeunload', forget)
    document.addEventListener('visibilitychange', () => document.hidden && forget())
    const left = appStorage.get(DRAWING) as { id: string; since: number } | null
    // A younger note is that of another tab, which draws the page just now.
    return new Set(left && Date.now() - left.since > LONGEST_DRAWING ? [left.id] : [])
  }

  function noteDrawing(id: string): void {
    if (!id || held.has(id)) return
    appStorage.set(DRAWING, { id, since: Date.now() })
    // A window in which somebody writes does not stand still.
    window.addEventListener('input', forget, { capture: true, once: true })
    clearTimeout(drawing)
    drawing = setTimeout(forget, LONGEST_DRAWING)
  }
  watch(pageId, noteDrawing, { immediate: true })

  return {
    isHeld: computed(() => held.has(pageId())),
    release: (): void => {
      held.delete(pageId())
      noteDrawing(pageId())
    },
  }
}
