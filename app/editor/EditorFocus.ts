import { isTextWritten } from '@/ui/focus/writing'
import type { EditorContext } from './EditorContext'
import type { EditorUtils } from './EditorUtils'

/**
 * Keeps track of whether one editor has the focus, and gives or takes it when the window asks (`editor:focus`,
 * `editor:blur`). Which of several fields may have the focus is decided in `app/ui/focus/writing.ts`.
 */
export class EditorFocus {
  /**
   * Whether the caret is here. On leaving, it stays true until the last letters have been reported, so that the report
   * still counts as coming from the editor in use.
   */
  isInUse = false

  constructor(
    private readonly context: EditorContext,
    private readonly utils: EditorUtils,
    private readonly report: () => void,
  ) {}

  onFocus(): void {
    this.isInUse = true
    this.context.services.events.emit('editor:isFocused')
  }

  onBlur(): void {
    this.report()
    this.isInUse = false
    this.utils.setLastFocusPosition(this.utils.editor.state.selection.anchor)
    this.context.services.events.emit('editor:isBlurred')
  }

  /**
   * At the start several groups of tabs can open pages at once. Each editor remembers its caret, but only the active
   * group takes the focus. How far the page is scrolled is decided in `useReadingPlace.ts`.
   */
  restoreCaret(position: number): void {
    this.utils.setLastFocusPosition(position)
    if (position > 0) this.utils.offerFocus(position)
  }

  focusHandler = (position?: number): void => {
    if (isTextWritten.value) return
    this.utils.focusEditor(position || this.utils.editor.storage.lastFocusPosition.value || 'start')
  }

  blurHandler = (): void => {
    if (isTextWritten.value) this.utils.blurEditor()
  }

  blurEditor = (): void => this.utils.editor.view.dom.blur()
}
