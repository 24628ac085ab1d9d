import { EditorState } from '@tiptap/pm/state'
import type { Editor } from '@tiptap/vue-3'
import { debounce } from 'lodash-es'
import { DatabaseOperation, EditorType } from '@/shared/constants'
import { writePageHtml } from '@/shared/pageHtml'
import { mergeContent } from '@/shared/pageHtml/merge/mergeContent'
import type { PageHtml } from '@/shared/records'
import { FLUSH_EDITORS } from '@/store'
import { behindWord } from './behindWord'
import { changeDocumentTo } from './content/changeDocumentTo'
import { parsePage } from './content/parsePage'
import { defaultEditorConfig } from './EditorConfig'
import type { EditorContext, EditorSurroundings } from './EditorContext'
import { editorExtensionRegistry } from './editorExtensionRegistry'
import { EditorFocus } from './EditorFocus'
import { EditorUtils } from './EditorUtils'
import { followHistory } from './history/followHistory'
import { comesFromElsewhere } from './history/OthersLines'
import { noteSideways } from './noteSideways'
import { PageEditor } from './PageEditor'
import { domObserverOf, readCaret } from './readCaret'

/** Milliseconds. What is typed is reported after a pause of QUIET, and every LONGEST_WAIT if there is no pause. */
const QUIET = 250
const LONGEST_WAIT = 1250
/** Milliseconds. The report waits for an idle moment of the window, but no longer than this. */
const LATEST_REPORT = 50
/** Pixels that are kept free between the caret and the lower edge of the scrolled area. */
const ROOM_BELOW = 96

/**
 * The editor of one page. It is made of the registered extensions (`registerExtensions.ts`), reports what is
 * typed, and takes in what changed elsewhere.
 *
 * How a key reaches the file: the engine, or a shortcut of an extension, changes the document, and `onUpdate` hears of
 * it. At the next pause in the typing `emitContent` writes the page as HTML and emits `update:html`.
 * `EditorWrapper.vue` passes that to the store of the pages, which saves it in the database
 * (`app/store/document/savePages.ts`), and the database's worker writes the markdown file (`FileWrites`).
 *
 * The other way round, a page that changed in its file or on another device arrives in `updateContent`.
 *
 * When the page leaves the screen, its editor can wait for it to come back (`useHiddenPages`). What an extension does by
 * itself, such as listening to events, it does `whileShown`.
 */
export class EditorController {
  isReady = false
  readonly editor: PageEditor
  readonly utils: EditorUtils
  readonly focus: EditorFocus
  /**
   * The text that the editor last reported or was given. Both sides know it, so changes from here and from elsewhere
   * are joined on its basis.
   */
  private baseHtml: PageHtml
  private hasUnreportedChanges = false
  private readonly report = debounce(() => this.reportSoon(), QUIET, { maxWait: LONGEST_WAIT })
  private nextReport = 0
  private scrollBack = () => {}

  constructor(
    html: PageHtml,
    readonly context: EditorContext,
    readonly type: EditorType,
  ) {
    context.type = type
    context.config = { ...defaultEditorConfig(), ...context.config }
    this.baseHtml = html
    this.editor = this.createEditor()
    this.show(html)
    this.editor.storage.groupId = { value: context.groupId }
    this.utils = new EditorUtils(this.editor, context)
    context.utils = this.utils
    this.focus = new EditorFocus(context, this.utils, () => this.flush())
    context.whileShown.run(() => this.listen())
    context.mount(this.editor)
    this.focus.restoreCaret(behindWord(this.editor.state.doc, context.autofocusPosition ?? 0))
  }

  private createEditor(): PageEditor {
    const { context } = this
    const editor = new PageEditor({
      element: null,
      // The engine needs some content to start with. The page itself can be parsed only once the editor has its schema.
      content: { type: 'doc', content: [{ type: 'paragraph' }] },
      editable: context.config.editable,
      extensions: this.createExtensions(),
      editorProps: {
        attributes: { 'aria-label': 'Text', 'aria-multiline': 'true' },
        // The view scrolls before the caret reaches the window's lower edge.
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
    // The engine collects the attributes of all extensions anew each time it asks for them: for every kind of node, and
    // at each new line. They never change, so they are collected once.
    const { extensionManager } = editor
    Object.defineProperty(extensionManager, 'attributes', { value: extensionManager.attributes })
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
    this.hasUnreportedChanges = true
    this.report()
  }

  /** Writing a long page as HTML takes a while. In an idle moment it does not delay the next letter on the screen. */
  private reportSoon(): void {
    cancelIdleCallback(this.nextReport)
    this.nextReport = requestIdleCallback(() => this.flush(), { timeout: LATEST_REPORT })
  }

  private emitContent(): void {
    this.hasUnreportedChanges = false
    this.baseHtml = writePageHtml(this.editor.state.doc)
    this.context.emit('update:html', this.baseHtml, this.context.documentId, this.focus.isInUse)
  }

  /** Reports at once what was typed since the last report. */
  flush(): void {
    if (this.hasUnreportedChanges && !this.editor.isHidden) this.emitContent()
  }

  // Content from outside

  /**
   * Takes in a change from elsewhere. Caret and undo history stay, and what was typed here since the last report is
   * joined with the change.
   */
  updateContent(html: PageHtml, emitUpdate = false): void {
    if (html === this.baseHtml) return
    readCaret(this.editor.view)
    const hadUnreportedChanges = this.hasUnreportedChanges
    const content = hadUnreportedChanges
      ? mergeContent(this.baseHtml, writePageHtml(this.editor.state.doc), html)
      : html
    this.baseHtml = html

    const { state, view } = this.editor
    const transaction = comesFromElsewhere(state.tr).setMeta('preventUpdate', true)
    changeDocumentTo(transaction, parsePage(content, state.schema))
    followHistory(transaction, state)
    if (transaction.docChanged) view.dispatch(transaction)
    if (emitUpdate || (hadUnreportedChanges && content !== html)) this.onUpdate()
  }

  /** Replaces the text and forgets the undo history. */
  resetEditorContent(html: PageHtml, emitUpdate = false): void {
    this.flush()
    this.show(html)
    if (emitUpdate) this.onUpdate()
  }

  private show(html: PageHtml): void {
    const { schema, view } = this.editor
    this.baseHtml = html
    view.updateState(EditorState.create({ doc: parsePage(html, schema), plugins: view.state.plugins }))
  }

  private deleteBlock(id: string): void {
    const { child, pos } = this.utils.findEntityPos(({ attrs }) => attrs.id === id)
    if (child) this.editor.view.dispatch(this.editor.state.tr.delete(pos, pos + child.nodeSize))
  }

  /**
   * If somebody is writing in the page when it is archived elsewhere, the caret is taken away first. Otherwise the page
   * would still count as being written in: the phone would go on showing "Done".
   */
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
      events.on('heading:click', ({ id }) => void (utils.mayAct && utils.focusHeading(id))),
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

  // Leaving the screen

  /** Reports what was typed. From then on the page changes without this editor, until `comeBack`. */
  hide(): void {
    const { editor, context } = this
    // The engine may not notice that its element loses the focus.
    if (this.focus.isInUse) this.focus.onBlur()
    this.flush()
    const { documentId, services } = context
    if (documentId) services.workers.database.emit(DatabaseOperation.LEAVE_PAGE, { id: documentId })
    this.report.cancel()
    cancelIdleCallback(this.nextReport)
    context.whileShown.pause()
    stopFollowingSelection(editor)
    // Nobody would tell the engine how a drag of this text has ended.
    editor.view.dragging = null
    this.scrollBack = noteSideways(editor.view.dom)
    editor.view.dom.remove()
    editor.isHidden = true
  }

  /** Shows the page again, with what others have changed in it meanwhile. */
  comeBack(surroundings: EditorSurroundings, html: PageHtml): void {
    const { context, editor } = this
    Object.assign(context, surroundings)
    editor.storage.groupId.value = context.groupId
    editor.isHidden = false
    context.mount(editor)
    domObserverOf(editor.view).start()
    this.scrollBack()
    context.whileShown.resume()
    this.updateContent(html)
    this.focus.restoreCaret(this.lastFocusPosition)
  }

  destroy(): void {
    if (!this.editor.isHidden) this.hide()
    this.editor.destroy()
  }
}

/**
 * The engine listens to the selection of the document, and begins anew when the page gets the focus, or when something
 * in it changes, such as a picture that has loaded. What it has for selected pictures and formulas it would leave there
 * when the view goes, with the whole editor and its text.
 */
function stopFollowingSelection(editor: Editor): void {
  const { view } = editor
  domObserverOf(view).stop()
  const { domSel, input } = view as unknown as {
    domSel: { destroy(): void }
    input: { hideSelectionGuard: (() => void) | null }
  }
  domSel.destroy()
  if (input.hideSelectionGuard) document.removeEventListener('selectionchange', input.hideSelectionGuard)
}
