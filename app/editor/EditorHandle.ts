import type { Editor } from '@tiptap/vue-3'
import type { PageHtml } from '@/shared/records'
import type { EditorController } from './EditorController'
import type { FocusTarget } from './EditorUtils'

/** What a component can ask of the editor that it shows. */
export interface EditorHandle {
  /** Null until the component is mounted. */
  readonly editor: EditorController | null
  readonly editorInstance: Editor | null
  focusEditor(target: FocusTarget): void
  blurEditor(): void
  focusEditorAtCoords(x: number, y: number): void
  focusTask(taskId: string): void
  /** Replaces the text and forgets the undo history. */
  clearHistory(html: PageHtml): void
  scrollPageToBottom(): void
}
