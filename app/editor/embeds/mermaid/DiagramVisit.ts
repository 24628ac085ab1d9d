import { closeHistory } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import { Transform } from '@tiptap/pm/transform'
import type { Editor } from '@tiptap/vue-3'
import { debounce } from 'lodash-es'
import { writePageHtml } from '@/shared/pageHtml'
import { mergeContent } from '@/shared/pageHtml/merge/mergeContent'
import type { PageHtml } from '@/shared/records'
import { FLUSH_EDITORS } from '@/store'
import { changeDocumentTo } from '../../content/changeDocumentTo'
import { PageHandle } from '../../content/PageHandle'
import { parsePage } from '../../content/parsePage'
import type { EditorContext } from '../../EditorContext'
import { toDiagramText, toExpression } from './diagramText'

/** Milliseconds. What is typed goes into the page after a pause of QUIET, and every LONGEST_WAIT without one. */
const QUIET = 300
const LONGEST_WAIT = 1250

/**
 * Writes into its page what is typed in the dialog of a diagram. Others may change the page, and even the diagram, at
 * the same time. So both are joined on the basis of the page with which the dialog opened.
 */
export class DiagramVisit {
  private readonly page: PageHandle
  private readonly opened: Node
  private readonly openedHtml: PageHtml
  private readonly openedExpression: string
  private readonly openedText: string
  /** The page without anything that was typed in the dialog. */
  private others: PageHtml
  /** The page as it was last written from here. */
  private written: PageHtml
  private text: string
  private isWaiting = false
  private readonly writeSoon = debounce(() => this.write(this.text), QUIET, { maxWait: LONGEST_WAIT })
  private readonly stopListening: () => void

  constructor(
    editor: Editor,
    context: EditorContext,
    private readonly position: number,
  ) {
    this.page = new PageHandle(editor, context)
    this.opened = editor.state.doc
    this.others = this.written = this.openedHtml = writePageHtml(this.opened)
    this.openedExpression = this.opened.nodeAt(position)!.attrs.expression as string
    this.text = this.openedText = toDiagramText(this.openedExpression)
    const { events } = context.services
    this.stopListening = events.on(FLUSH_EDITORS, pageId => {
      if (!this.isWaiting) return
      this.writeSoon.flush()
      // The editor has reported its page already, without this.
      events.emit(FLUSH_EDITORS, pageId)
    })
  }

  change(text: string): void {
    this.text = text
    this.isWaiting = true
    this.writeSoon()
  }

  /** For undo in the page the whole visit is one change. */
  end(text: string): void {
    this.stopListening()
    this.writeSoon.cancel()
    if (this.written !== this.openedHtml) this.write(this.openedText)
    if (text !== this.openedText) this.write(text, true)
  }

  private write(text: string, addToHistory = false): void {
    this.isWaiting = false
    this.page.change(transaction => {
      const present = writePageHtml(transaction.doc)
      if (present !== this.written) this.others = mergeContent(this.written, this.others, present)
      const expression = text === this.openedText ? this.openedExpression : toExpression(text)
      const drawn = new Transform(this.opened).setNodeAttribute(this.position, 'expression', expression).doc
      this.written = mergeContent(this.openedHtml, writePageHtml(drawn), this.others)

      // The diagram stays selected.
      if (this.others === this.openedHtml) transaction.setNodeAttribute(this.position, 'expression', expression)
      else changeDocumentTo(transaction, parsePage(this.written, transaction.doc.type.schema))
      if (addToHistory) closeHistory(transaction)
      else transaction.setMeta('addToHistory', false)
    })
  }
}
