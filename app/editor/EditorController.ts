import type { Content } from '@tiptap/core'
import { EditorState } from '@tiptap/pm/state'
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

const QUIET = 250
const LONGEST_WAIT = 1500
const LATEST_REPORT = 50

/** Owns one editor: makes it of the registered extensions, reports what is typed and takes in what changed elsewhere. */
export class EditorController {
  isReady = false
  readonly editor: Editor
  readonly utils: EditorUtils
  readonly focus: EditorFocus
  /** What the editor reported or was given last. What differs from it was typed here since. */
  private agreed: PageHtml
  private hasNews = false
  private readonly report = debounce(() => this.reportSoon(), QUIET, { leading: true, maxWait: LONGEST_WAIT })
  private nextReport = 0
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
      editorProps: { attributes: { 'aria-label': 'Text', 'aria-multiline': 'true' } },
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
    editor.view.updateState(EditorState.create({ doc: parsePage(html, editor.schema) }))
    return editor
  }

  private createExtensions() {
    return editorExtensionRegistry
      .filter(({ type }) => type === EditorType.BASIC || type === this.type)
      .flatMap(descriptor => descriptor.createInstance(this.context))
  }

  // What is typed

  private onCreate(): void {
    this.isReady = true
    this.context.emit('create')
    this.context.onCreate?.(this.editor)
  }

  private onUpdate(): void {
    this.hasNews = true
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
    this.context.emit('update:html', this.agreed, this.context.documentId)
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
    const transaction = state.tr.setMeta('addToHistory', false).setMeta('preventUpdate', true)
    changeDocumentTo(transaction, parsePage(content, state.schema))
    if (transaction.docChanged) view.dispatch(transaction)
    if (emitUpdate || (hadNews && content !== html)) this.onUpdate()
  }

  /** Turns to other content: undo cannot go back past it. */
  resetEditorContent(html: PageHtml, emitUpdate = false): void {
    this.flush()
    this.agreed = html
    const { state, view, schema } = this.editor
    view.updateState(EditorState.create({ doc: parsePage(html, schema), plugins: state.plugins }))
    if (emitUpdate) this.onUpdate()
  }

  /** Shows another page. What was typed in the last one is reported for that one. */
  turnTo(documentId: string | null, html: PageHtml): void {
    const { config, pageEvents } = this.context
    this.flush()
    this.context.documentId = documentId
    for (const name of ['image', 'autocomplete', 'keyboardUtils'] as const) config[name] = { documentId }
    pageEvents.follow(documentId)
    this.resetEditorContent(html)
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
      events.on<string | undefined>(FLUSH_EDITORS, pageId => {
        if (pageId === undefined || pageId === context.documentId) this.flush()
      }),
      events.on<{ id: string }>('heading:click', ({ id }) => void (utils.isInActiveTab && utils.focusHeading(id))),
      events.on<string>('editor:delete-entity', id => this.deleteBlock(id)),
      events.on<Content>('editor:add-entity-start', content => this.editor.commands.insertContentAt(0, content)),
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
    this.flush()
    this.report.cancel()
    cancelIdleCallback(this.nextReport)
    this.stopListening()
    this.context.pageEvents.stop()
    this.editor.destroy()
  }
}
