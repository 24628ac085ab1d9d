import type { Editor } from '@tiptap/vue-3'
import type { PageHtml } from '@/shared/records'
import type { EditorController } from './EditorController'
import type { FocusTarget } from './EditorUtils'

/** What a component can ask of the editor that it shows. */
export interface EditorHandle {
  /** Nothing until the component is on the screen. */
  readonly editor: EditorController | null
  readonly editorInstance: Editor | null
  focusEditor(target: FocusTarget): void
  blurEditor(): void
  focusEditorAtCoords(x: number, y: number): void
  focusTask(taskId: string): void
  /** Shows the page's text anew; undo cannot go back past it. */
  clearHistory(html: PageHtml): void
  scrollPageToBottom(): void
}
