import type { Editor, JSONContent } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { Selection, type Transaction } from '@tiptap/pm/state'
import { plainPageWords } from '@/entities/page/plainPageWords'
import { writePageHtml } from '@/shared/pageHtml'
import { PageHandle } from '../content/PageHandle'
import type { EditorContext } from '../EditorContext'
import { toExpression } from '../embeds/mermaid/diagramText'

const DIAGRAM = 'mermaid-component'
const CAPTION = 'Generated Flowchart:'
const placeholderDiagram = toExpression('graph TD\n\tA(Loading...)\n')
const emptyParagraph = { type: 'paragraph' }

interface FoundNode {
  node: Node
  pos: number
}

/**
 * Lets the assistant make a summary or a diagram of the selected text and writes it below the selection. The person can
 * go on typing or leave the page meanwhile.
 */
export class EditorAssistantActions {
  constructor(
    private readonly editor: Editor,
    private readonly context: Pick<EditorContext, 'services' | 'documentId'>,
  ) {}

  makeSummary(): void {
    const { events, utils } = this.context.services
    const prompt = `summarize the following text into few sentences:\n${this.selectedText}`
    const id = crypto.randomUUID()
    const page = new PageHandle(this.editor, this.context)
    const position = this.insertAfterSelection([emptyParagraph, quote(id)])

    let unwritten = ''
    const stop = events.on(`assistant-summary-emit-${id}`, ({ type, content }) => {
      if (type === 'content') unwritten += content
      if (type === 'end') {
        stop()
        if (content.failure) utils.assistant.showFailure(content.failure)
      }
      if (!page.isThere) return utils.assistant.cancel(id)
      // While another page is shown, the text is collected and written at the end in one change.
      if (!page.isShown && type !== 'end') return
      const text = unwritten
      unwritten = ''
      page.change(transaction => {
        insertContentInBlockquote(transaction, id, text, position)
        const found = type === 'end' && findById(transaction.doc, 'blockquote', id)
        if (found && !found.node.textContent) removeInserted(transaction, found, { above: [''] })
      })
    })
    utils.assistant.generateSummary(prompt, id)
  }

  async makeMermaid(): Promise<void> {
    const { utils } = this.context.services
    const text = this.selectedText
    const id = crypto.randomUUID()
    const page = new PageHandle(this.editor, this.context)
    this.insertAfterSelection([
      emptyParagraph,
      { type: 'paragraph', content: [{ type: 'text', text: CAPTION }] },
      { type: DIAGRAM, attrs: { id, expression: placeholderDiagram } },
      emptyParagraph,
    ])

    const answer = await utils.assistant.generateMermaid(text)
    const isImpossible = answer.includes('Not possible')
    if (isImpossible) utils.showMiscNotification('Invalid input. Could not generate chart.')
    page.change(transaction => {
      const found = findDiagram(transaction.doc, id)
      if (!found) return
      if (!answer || isImpossible) removeInserted(transaction, found, { above: [CAPTION, ''], hasLineBelow: true })
      else transaction.setNodeAttribute(found.pos, 'expression', toExpression(answer.trim()))
    })
  }

  private get selectedText(): string {
    const { content } = this.editor.state.selection.content()
    return plainPageWords(writePageHtml({ content }))
  }

  /** Inserts the blocks and returns their position. */
  private insertAfterSelection(blocks: JSONContent[]): number {
    const { doc, selection } = this.editor.state
    const position = placeForBlocks(doc, selection.to)
    this.editor.chain().focus().insertContentAt(position, blocks).run()
    return position
  }
}

/**
 * Appends text to the quote with the summary. If the person has deleted the quote, it is inserted again at `position`.
 * Caret and scroll position stay.
 */
function insertContentInBlockquote(transaction: Transaction, id: string, text: string, position: number): void {
  const { schema } = transaction.doc.type
  if (text && !findById(transaction.doc, 'blockquote', id)) {
    const at = Math.min(position, Selection.atEnd(transaction.doc).to)
    transaction.insert(placeForBlocks(transaction.doc, at), schema.nodeFromJSON(quote(id)))
  }
  for (const [place, line] of text.split(/\n+/).entries()) {
    const end = endOfQuote(transaction.doc, id)
    if (place > 0 && end && end.parent.content.size > 0) transaction.split(end.pos)
    if (line) transaction.insert(endOfQuote(transaction.doc, id)!.pos, schema.text(line))
  }
}

/**
 * Finds the diagram by its id. The id is not stored, so it is gone if the page was closed and opened again. Then the
 * diagram that still shows "Loading..." is taken, if there is only one.
 */
function findDiagram(doc: Node, id: string): FoundNode | undefined {
  const waiting: FoundNode[] = []
  doc.descendants((node, pos) => {
    if (node.type.name === DIAGRAM && node.attrs.expression === placeholderDiagram) waiting.push({ node, pos })
    return !node.isTextblock
  })
  return findById(doc, DIAGRAM, id) ?? (waiting.length === 1 ? waiting[0] : undefined)
}

/** Removes what no answer came for, with the caption and empty lines that were inserted with it, if unchanged. */
function removeInserted(
  transaction: Transaction,
  { node, pos }: FoundNode,
  { above, hasLineBelow = false }: { above: string[]; hasLineBelow?: boolean },
): void {
  let [from, to] = [pos, pos + node.nodeSize]
  for (const text of above) {
    const before = transaction.doc.resolve(from).nodeBefore
    if (!before?.isTextblock || before.textContent !== text) break
    from -= before.nodeSize
  }
  const after = transaction.doc.resolve(to).nodeAfter
  if (hasLineBelow && after?.isTextblock && after.content.size === 0) to += after.nodeSize
  transaction.delete(from, to)
}

function endOfQuote(doc: Node, id: string): ResolvedPos | undefined {
  const found = findById(doc, 'blockquote', id)
  return found && Selection.findFrom(doc.resolve(found.pos + found.node.nodeSize), -1, true)?.$to
}

function findById(doc: Node, type: string, id: string): FoundNode | undefined {
  let found: FoundNode | undefined
  doc.descendants((node, pos) => {
    if (node.type.name === type && node.attrs.id === id) found ??= { node, pos }
    return !found && !node.isTextblock
  })
  return found
}

function quote(id: string): JSONContent {
  return { type: 'blockquote', attrs: { id }, content: [emptyParagraph] }
}

/**
 * A paragraph is split at the position. Other blocks, such as lists and tables, must not be split, so the new blocks go
 * behind them.
 */
function placeForBlocks(doc: Node, position: number): number {
  const place = doc.resolve(position)
  return place.depth === 0 || (place.depth === 1 && place.parent.type.name === 'paragraph') ? position : place.after(1)
}
