import type { Editor } from '@tiptap/vue-3'
import type { AppServices } from '@/services'
import type { EditorType } from '@/shared/constants'
import type { PageHtml, TabData } from '@/shared/records'
import type { EditorConfig } from './EditorConfig'
import type { EditorUtils } from './EditorUtils'
import type { PageEvents } from './PageEvents'

/** What an editor tells the component that shows it. */
export interface EditorEvents {
  /** With the page that the content belongs to: it can come when another page is shown already. */
  /** `isInUse` tells that a person works in this editor; one that goes can be asked no more. */
  'update:html': [html: PageHtml, documentId: string | null, isInUse: boolean]
  create: []
  /** The caret wants to leave the page at its top. */
  keyUp: []
}

/** One editor and its surroundings, as its extensions know them. */
export interface EditorContext {
  readonly editorId: string
  /** Set by the controller. */
  type?: EditorType
  /** Changes when the editor turns to another page. */
  documentId: string | null
  groupId: string | null
  /** The tab around the editor; there may be none. */
  readonly tabId: string | null
  updateTabData(data: TabData): void
  config: EditorConfig
  /** Nodes and marks on which no formatting menu opens. */
  readonly bubbleMenuExceptions: Set<string>
  readonly services: AppServices
  /** Events of the application that concern the shown page. */
  readonly pageEvents: PageEvents
  emit<Name extends keyof EditorEvents>(event: Name, ...payload: EditorEvents[Name]): void
  /** Runs it after the next rendering of the component. */
  nextTick(run: () => void): void
  /** Nothing before the editor is made and after its end. */
  editor(): Editor | null
  /** Puts the new editor on the screen. */
  mount(editor: Editor): void
  /** Where the caret was when the page was left; 0 and nothing leave the page without focus. */
  readonly autofocusPosition?: number
  onCreate?(editor: Editor): void
  onTransaction?(editor: Editor): void
  onSelectionUpdate?(editor: Editor): void
  onPositionChange?(position: number): void
  /** Run when the editor ends: an extension that listens to something adds its way to stop. */
  readonly onDestroy: (() => void)[]
  /** Set by the controller. */
  utils?: EditorUtils
}
