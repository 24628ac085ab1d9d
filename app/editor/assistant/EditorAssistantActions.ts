import type { Editor, JSONContent } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import type { AssistantMessage } from '@/shared/bus/requests/assistant'
import type { EditorContext } from '../EditorContext'
import { toExpression } from '../embeds/mermaid/diagramText'

const DIAGRAM = 'mermaid-component'
const placeholderDiagram = 'graph TD\n\tA(Loading...)\n'
const emptyParagraph = { type: 'paragraph' }

/** Writes what the assistant makes of the selected text into the page. The user can go on typing meanwhile. */
export class EditorAssistantActions {
  constructor(
    private readonly editor: Editor,
    private readonly context: Pick<EditorContext, 'services' | 'documentId'>,
  ) {}

  makeSummary(): void {
    const { events, utils } = this.context.services
    const prompt = `summarize the following text into few sentences:\n${this.selectedText}`
    const id = crypto.randomUUID()
    const isStillShown = this.watchPage()
    const position = this.insertAfterSelection([emptyParagraph, quote(id)])

    const stop = events.on<AssistantMessage>(`assistant-summary-emit-${id}`, ({ type, content }) => {
      if (type === 'end') {
        stop()
        if (content.failure) utils.assistant.showFailure(content.failure)
      } else if (!isStillShown()) utils.assistant.cancel(id)
      else if (type === 'content') this.insertContentInBlockquote(id, content, position)
    })
    utils.assistant.generateSummary(prompt, id)
  }

  async makeMermaid(): Promise<void> {
    const { utils } = this.context.services
    const text = this.selectedText
    const id = crypto.randomUUID()
    this.insertAfterSelection([
      emptyParagraph,
      { type: 'paragraph', content: [{ type: 'text', text: 'Generated Flowchart:' }] },
      { type: DIAGRAM, attrs: { id, expression: toExpression(placeholderDiagram) } },
      emptyParagraph,
    ])

    const answer = await utils.assistant.generateMermaid(text)
    if (answer.includes('Not possible')) return utils.showMiscNotification('Invalid input. Could not generate chart.')
    const found = answer && !this.editor.isDestroyed && this.findById(DIAGRAM, id)
    if (!found) return
    this.editor.view.dispatch(
      this.editor.state.tr.setNodeAttribute(found.pos, 'expression', toExpression(answer.trim())),
    )
  }

  /** A quote that the user has removed comes back at `position`. Neither the caret nor the view is moved. */
  insertContentInBlockquote(id: string, text: string, position: number): void {
    if (!text) return
    if (!this.findById('blockquote', id)) {
      const at = Math.min(position, Selection.atEnd(this.editor.state.doc).to)
      this.editor.commands.insertContentAt(placeForBlocks(this.editor.state.doc, at), quote(id), {
        updateSelection: false,
      })
    }
    const found = this.findById('blockquote', id)
    if (!found) return

    const { tr } = this.editor.state
    for (const [place, line] of text.split(/\n+/).entries()) {
      const end = () => Selection.findFrom(tr.doc.resolve(tr.mapping.map(found.pos + found.node.nodeSize)), -1, true)!
      if (place > 0 && end().$to.parent.content.size > 0) tr.split(end().to)
      if (line) tr.insert(end().to, this.editor.schema.text(line))
    }
    this.editor.view.dispatch(tr)
  }

  private get selectedText(): string {
    const texts: string[] = []
    this.editor.state.selection.content().content.descendants(({ text }) => void (text && texts.push(text)))
    return texts.join(' ')
  }

  /** Answers where. */
  private insertAfterSelection(blocks: JSONContent[]): number {
    const { doc, selection } = this.editor.state
    const position = placeForBlocks(doc, selection.to)
    this.editor.chain().focus().insertContentAt(position, blocks).run()
    return position
  }

  /** The same editor turns to other pages, and they must not get the rest of this one's summary. */
  private watchPage(): () => boolean {
    const { documentId } = this.context
    return () => !this.editor.isDestroyed && this.context.documentId === documentId
  }

  private findById(type: string, id: string): { node: Node; pos: number } | undefined {
    let found: { node: Node; pos: number } | undefined
    this.editor.state.doc.descendants((node, pos) => {
      if (node.type.name === type && node.attrs.id === id) found ??= { node, pos }
      return !found && !node.isTextblock
    })
    return found
  }
}

function quote(id: string): JSONContent {
  return { type: 'blockquote', attrs: { id }, content: [emptyParagraph] }
}

/** A paragraph is parted there. A task, a list, a table or a heading would be torn, so the place is behind it. */
function placeForBlocks(doc: Node, position: number): number {
  const place = doc.resolve(position)
  return place.depth === 0 || (place.depth === 1 && place.parent.type.name === 'paragraph') ? position : place.after(1)
}
