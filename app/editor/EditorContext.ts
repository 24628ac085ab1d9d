import type { Editor } from '@tiptap/vue-3'
import type { AppServices } from '@/services'
import type { EditorType } from '@/shared/constants'
import type { PageHtml, TabData } from '@/shared/records'
import type { EditorConfig } from './EditorConfig'
import type { EditorUtils } from './EditorUtils'
import type { WhileShown } from './WhileShown'

/** The events that an editor emits through its component. */
export interface EditorEvents {
  /**
   * The text was changed. `documentId` names its page, since the component may show another one by now. `isInUse` tells
   * whether the caret was here; it is passed along because the editor may be gone when the event is handled.
   */
  'update:html': [html: PageHtml, documentId: string | null, isInUse: boolean]
  create: []
  /** The arrow up was pressed at the start of the page: the caret should go to the title. */
  keyUp: []
}

/** What extensions can use: the editor, its page and tab, and the services. Each editor has a context of its own. */
export interface EditorContext {
  readonly editorId: string
  /** Set by the controller, like `utils`. */
  type?: EditorType
  readonly documentId: string | null
  groupId: string | null
  /** Null for an editor outside of tabs. */
  readonly tabId: string | null
  updateTabData(data: TabData): void
  config: EditorConfig
  /** Names of nodes and marks. While one of them is selected, no formatting menu opens. */
  readonly bubbleMenuExceptions: Set<string>
  readonly services: AppServices
  readonly whileShown: WhileShown
  emit<Name extends keyof EditorEvents>(event: Name, ...payload: EditorEvents[Name]): void
  /** Runs the function after the next rendering of the component. */
  nextTick(run: () => void): void
  /** Null before the editor is made and after it is destroyed. */
  editor(): Editor | null
  /** Puts the new editor into the component that shows it. */
  mount(editor: Editor): void
  /** Where the caret was when the page was last left. With 0 or undefined the editor does not take the focus. */
  readonly autofocusPosition?: number
  onCreate?(editor: Editor): void
  onTransaction?(editor: Editor): void
  onSelectionUpdate?(editor: Editor): void
  onPositionChange?(position: number): void
  /** Functions that are called when the editor is destroyed, such as those that end a subscription of an extension. */
  readonly onDestroy: (() => void)[]
  utils?: EditorUtils
}

/** What a page gets anew when it comes back to the screen, perhaps in another tab. */
export type EditorSurroundings = Pick<
  EditorContext,
  | 'groupId'
  | 'tabId'
  | 'emit'
  | 'nextTick'
  | 'editor'
  | 'mount'
  | 'autofocusPosition'
  | 'onCreate'
  | 'onTransaction'
  | 'onPositionChange'
  | 'updateTabData'
>
