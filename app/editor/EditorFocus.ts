import { useRootStore } from '@/store'
import type { EditorContext } from './EditorContext'
import type { EditorUtils } from './EditorUtils'

/** Tells the window when a person writes in the editor, and brings the focus here when the window asks for it. */
export class EditorFocus {
  /** A person works in the editor. True until what they typed last has been reported. */
  isInUse = false

  constructor(
    private readonly context: EditorContext,
    private readonly utils: EditorUtils,
    private readonly report: () => void,
  ) {}

  onFocus(): void {
    const { events, shortcutsManager } = this.context.services
    const { mutations } = useRootStore()
    this.isInUse = true
    if (this.context.config.editable) mutations.editorFocused(true)
    mutations.userForcedBlur(false)
    shortcutsManager.disableNamespace('editor-inactive')
    events.emit('editor:isFocused')
  }

  onBlur(): void {
    const { events, shortcutsManager } = this.context.services
    this.report()
    this.isInUse = false
    if (this.context.config.editable) useRootStore().mutations.editorFocused(false)
    shortcutsManager.enableNamespace('editor-inactive')
    this.utils.setLastFocusPosition(this.utils.editor.state.selection.anchor)
    events.emit('editor:isBlurred')
  }

  /** Where several groups are restored, one of them gets the focus; the others know where their caret was. */
  restoreCaret(position: number): void {
    this.utils.setLastFocusPosition(position)
    if (position > 0) this.utils.focusEditor(position)
  }

  focusHandler = (position?: number): void => {
    if (useRootStore().editorFocused) return
    this.utils.focusEditor(position || this.utils.editor.storage.lastFocusPosition.value || 'start')
  }

  blurHandler = (): void => {
    if (useRootStore().editorFocused) this.utils.blurEditor()
  }

  blurEditor = (): void => this.utils.editor.view.dom.blur()
}
