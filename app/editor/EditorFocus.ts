import { isTextWritten } from '@/ui/focus/writing'
import type { EditorContext } from './EditorContext'
import type { EditorUtils } from './EditorUtils'

/** Reports what was typed before somebody else gets the focus, and brings that here when the window asks for it. */
export class EditorFocus {
  /** A person works in the editor. True until what they typed last has been reported. */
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

  /** Where several groups are restored, one of them gets the focus; the others know where their caret was. */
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
