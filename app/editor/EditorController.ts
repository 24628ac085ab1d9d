import type { Schema } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import { Editor } from '@tiptap/vue-3'
import { debounce } from 'lodash-es'
import { EditorType } from '@/shared/constants'
import { writePageHtml } from '@/shared/pageHtml'
import { mergeContent } from '@/shared/pageHtml/merge/mergeContent'
import type { PageHtml } from '@/shared/records'
import { FLUSH_EDITORS } from '@/store'
import { changeDocumentTo } from './content/changeDocumentTo'
import { parsePage } from './content/parsePage'
import { defaultEditorConfig } from './EditorConfig'
import type { EditorContext } from './EditorContext'
import { editorExtensionRegistry } from './editorExtensionRegistry'
import { EditorFocus } from './EditorFocus'
import { EditorUtils } from './EditorUtils'
import { comesFromElsewhere } from './history/OthersWords'
import { createPageState } from './history/packHistory'
import { usePageHistories } from './history/usePageHistories'

const QUIET = 250
const LONGEST_WAIT = 1250
const LATEST_REPORT = 50
/** Pixels between the caret and the lower edge of what scrolls. */
const ROOM_BELOW = 96
/** Asks the editors that show a page to lay down what can be undone in it. */
const KEEP_HISTORY = 'editor:keep-history'

/** Owns one editor: makes it of the registered extensions, reports what is typed and takes in what changed elsewhere. */
export class EditorController {
  isReady = false
  readonly editor: Editor
  readonly utils: EditorUtils
  readonly focus: EditorFocus
  /** What the editor reported or was given last. What differs from it was typed here since. */
  private agreed: PageHtml
  private readonly histories = usePageHistories()
  private hasNews = false
  private readonly report = debounce(() => this.reportSoon(), QUIET, { maxWait: LONGEST_WAIT })
  private nextReport = 0
  /** When somebody last wrote here. */
  private writtenAt = 0
  private readonly stopListening: () => void

  constructor(
    html: PageHtml,
    readonly context: EditorContext,
    readonly type: EditorType,
  ) {
    context.type = type
    context.config = { ...defaultEditorConfig(), ...context.config }
    this.agreed = html
    this.editor = this.createEditor(html)
    this.editor.storage.groupId = { value: context.groupId }
    this.utils = new EditorUtils(this.editor, context)
    context.utils = this.utils
    this.focus = new EditorFocus(context, this.utils, () => this.flush())
    this.stopListening = this.listen()
    context.mount(this.editor)
    this.focus.restoreCaret(context.autofocusPosition ?? 0)
  }

  private createEditor(html: PageHtml): Editor {
    const { context } = this
    const editor = new Editor({
      element: null,
      // In this form it costs nothing; the page follows as soon as there is a schema to read it with.
      content: { type: 'doc', content: [{ type: 'paragraph' }] },
      editable: context.config.editable,
      extensions: this.createExtensions(),
      editorProps: {
        attributes: { 'aria-label': 'Text', 'aria-multiline': 'true' },
        // Whoever writes at the end of a long page has room below the line.
        scrollThreshold: { top: 0, right: 0, bottom: ROOM_BELOW, left: 0 },
        scrollMargin: { top: 5, right: 5, bottom: ROOM_BELOW, left: 5 },
      },
      injectCSS: false,
      enableCoreExtensions: { clipboardTextSerializer: false, delete: false },
      onCreate: () => this.onCreate(),
      onUpdate: () => this.onUpdate(),
      onTransaction: () => context.onTransaction?.(this.editor),
      onSelectionUpdate: () => this.onSelectionUpdate(),
      onFocus: () => this.focus.onFocus(),
      onBlur: () => this.focus.onBlur(),
      onDestroy: () => context.onDestroy.forEach(cleanUp => cleanUp()),
    })
    // Every kind of node would have them collected anew, for its views and at each new line.
    const { extensionManager } = editor
    Object.defineProperty(extensionManager, 'attributes', { value: extensionManager.attributes })
    editor.view.updateState(this.openPage(context.documentId, html, editor.schema))
    return editor
  }

  private createExtensions() {
    return editorExtensionRegistry
      .filter(({ type }) => type === EditorType.BASIC || type === this.type)
      .flatMap(descriptor => descriptor.createInstance(this.context))
  }

  // What can be undone

  /** Another editor may show the page as well. */
  private openPage(documentId: string | null, html: PageHtml, schema: Schema): EditorState {
    this.context.services.events.emit(KEEP_HISTORY, documentId)
    this.writtenAt = this.histories.writtenAt(documentId)
    return this.histories.open(documentId, html, schema)
  }

  private keepHistory(): void {
    const { documentId } = this.context
    this.flush()
    if (documentId) this.histories.keep(documentId, this.editor.state, this.agreed, this.writtenAt)
  }

  // What is typed

  private onCreate(): void {
    this.isReady = true
    this.context.emit('create')
    this.context.onCreate?.(this.editor)
  }

  private onUpdate(): void {
    this.hasNews = true
    this.writtenAt = Date.now()
    this.report()
  }

  /** The letter is on the screen before the whole page is written down. */
  private reportSoon(): void {
    cancelIdleCallback(this.nextReport)
    this.nextReport = requestIdleCallback(() => this.flush(), { timeout: LATEST_REPORT })
  }

  private emitContent(): void {
    this.hasNews = false
    this.agreed = writePageHtml(this.editor.state.doc)
    this.context.emit('update:html', this.agreed, this.context.documentId, this.focus.isInUse)
  }

  /** Reports what is waiting for its moment. */
  flush(): void {
    if (this.hasNews) this.emitContent()
  }

  // Content from outside

  /** The caret and the undo history stay; what was typed meanwhile is joined with it. */
  updateContent(html: PageHtml, emitUpdate = false): void {
    if (html === this.agreed) return
    const hadNews = this.hasNews
    const content = hadNews ? mergeContent(this.agreed, writePageHtml(this.editor.state.doc), html) : html
    this.agreed = html

    const { state, view } = this.editor
    const transaction = comesFromElsewhere(state.tr).setMeta('preventUpdate', true)
    changeDocumentTo(transaction, parsePage(content, state.schema))
    if (transaction.docChanged) view.dispatch(transaction)
    if (emitUpdate || (hadNews && content !== html)) this.onUpdate()
  }

  /** Turns to other content: undo cannot go back past it. */
  resetEditorContent(html: PageHtml, emitUpdate = false): void {
    this.flush()
    const { documentId } = this.context
    if (documentId) this.histories.forget(documentId)
    this.show(createPageState(parsePage(html, this.editor.schema)), html)
    if (emitUpdate) this.onUpdate()
  }

  private show(state: EditorState, html: PageHtml): void {
    const { view } = this.editor
    this.agreed = html
    view.updateState(state.reconfigure({ plugins: view.state.plugins }))
  }

  /** Shows another page. What was typed in the last one is reported for that one. */
  turnTo(documentId: string | null, html: PageHtml): void {
    const { config, pageEvents } = this.context
    this.keepHistory()
    const state = this.openPage(documentId, html, this.editor.schema)
    this.context.documentId = documentId
    for (const name of ['image', 'autocomplete', 'keyboardUtils'] as const) config[name] = { documentId }
    pageEvents.follow(documentId)
    this.show(state, html)
  }

  private deleteBlock(id: string): void {
    const { child, pos } = this.utils.findEntityPos(({ attrs }) => attrs.id === id)
    if (child) this.editor.view.dispatch(this.editor.state.tr.delete(pos, pos + child.nodeSize))
  }

  /** Whoever writes in a page that is archived elsewhere stops here: the window hears of it while this still counts. */
  setEditable(isEditable: boolean): void {
    if (!isEditable) this.focus.blurEditor()
    this.context.config.editable = isEditable
    this.utils.setEditable(isEditable)
  }

  shouldShowBubbleMenu(): boolean {
    return ![...this.context.bubbleMenuExceptions].some(name => this.editor.isActive(name))
  }

  // The caret

  get lastFocusPosition(): number {
    return this.editor.storage.lastFocusPosition.value
  }
  set lastFocusPosition(position: number) {
    if (this.isReady) this.context.onPositionChange?.(position)
    this.utils.setLastFocusPosition(position)
  }

  private onSelectionUpdate(): void {
    this.context.onSelectionUpdate?.(this.editor)
    this.lastFocusPosition = this.editor.state.selection.from
  }

  private listen(): () => void {
    const { context, utils, focus } = this
    const { events } = context.services
    const inActiveGroup = (act: () => unknown) => () => void (utils.isInActiveTab && act())
    const stops = [
      events.on(FLUSH_EDITORS, pageId => {
        if (pageId === undefined || pageId === context.documentId) this.flush()
      }),
      events.on(KEEP_HISTORY, pageId => void (pageId === context.documentId && this.keepHistory())),
      events.on('heading:click', ({ id }) => void (utils.isInActiveTab && utils.focusHeading(id))),
      events.on('editor:delete-entity', id => this.deleteBlock(id)),
      events.on('editor:add-entity-start', content => this.editor.commands.insertContentAt(0, content)),
      events.on('editor:focus', focus.focusHandler),
      events.on('editor:blur', focus.blurHandler),
      events.on('editor:tab-group-blur', focus.blurEditor),
      events.on(
        `assistant:summary-${context.groupId}`,
        inActiveGroup(() => utils.assistant.makeSummary()),
      ),
      events.on(
        `assistant:mermaid-${context.groupId}`,
        inActiveGroup(() => utils.assistant.makeMermaid()),
      ),
    ]
    return () => stops.forEach(stop => stop())
  }

  destroy(): void {
    // An element that goes with the focus is told nothing of it.
    if (this.focus.isInUse) this.focus.onBlur()
    this.keepHistory()
    this.report.cancel()
    cancelIdleCallback(this.nextReport)
    this.stopListening()
    this.context.pageEvents.stop()
    this.editor.destroy()
  }
}
