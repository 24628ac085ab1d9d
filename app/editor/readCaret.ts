import type { EditorView } from '@tiptap/pm/view'

interface DomObserver {
  start(): void
  stop(): void
  forceFlush(always: boolean): void
}

export function domObserverOf(view: EditorView): DomObserver {
  return (view as unknown as { domObserver: DomObserver }).domObserver
}

/**
 * The browser tells the engine a moment later that a key has moved the caret. A change that comes in between would put
 * it back.
 */
export function readCaret(view: EditorView): void {
  if (!view.composing) domObserverOf(view).forceFlush(true)
}
