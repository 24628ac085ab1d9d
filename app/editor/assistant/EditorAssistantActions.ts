import type { Editor } from '@tiptap/core'
import type { Node, Schema } from '@tiptap/pm/model'
import { closeHistory } from '@tiptap/pm/history'
import { Selection } from '@tiptap/pm/state'
import { plainPageWords } from '@/entities/page/plainPageWords'
import { writePageHtml } from '@/shared/pageHtml'
import { PageHandle } from '../content/PageHandle'
import { parsePage } from '../content/parsePage'
import type { EditorContext } from '../EditorContext'
import { toExpression } from '../embeds/mermaid/diagramText'
import { insertBesideList, isInList } from '../lists/insertBesideList'
import { awaitAnswer, placeBehindBlock, resolveAnswer, type AwaitedAnswer } from './AwaitedAnswers'

/**
 * Lets the assistant make a summary or a diagram of the selected text. It comes below the line in which the selection
 * ends, as a whole and in one change. Until then only a sign is seen there, and the person can go on typing or leave the
 * page.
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
    const write = this.holdPlace('Writing a summary…')

    let summary = ''
    const stop = events.on(`assistant-summary-emit-${id}`, ({ type, content }) => {
      if (type === 'content') summary += content
      if (type !== 'end') return
      stop()
      if (content.failure) utils.assistant.showFailure(content.failure)
      write(
        schema => summary && [paragraph(schema), schema.node('blockquote', { id }, parsePage(summary, schema).content)],
      )
    })
    utils.assistant.generateSummary(prompt, id)
  }

  async makeMermaid(): Promise<void> {
    const { utils } = this.context.services
    const text = this.selectedText
    const write = this.holdPlace('Drawing a diagram…')

    const answer = await utils.assistant.generateMermaid(text)
    const isImpossible = answer.includes('Not possible')
    if (isImpossible) utils.showMiscNotification('Invalid input. Could not generate chart.')
    const expression = isImpossible ? '' : toExpression(answer.trim())
    write(
      schema =>
        expression && [
          paragraph(schema),
          paragraph(schema, 'Generated Flowchart:'),
          schema.node('mermaid-component', { expression }),
          paragraph(schema),
        ],
    )
  }

  private get selectedText(): string {
    const { content } = this.editor.state.selection.content()
    return plainPageWords(writePageHtml({ content }))
  }

  /** Answers a function that writes the blocks there, or nothing if there are none. */
  private holdPlace(sign: string): (createBlocks: (schema: Schema) => Node[] | '') => void {
    const page = new PageHandle(this.editor, this.context)
    const { selection } = this.editor.state
    const answer: AwaitedAnswer = { pageId: this.context.documentId, position: endOfText(selection), sign }
    const stopWaiting = awaitAnswer(answer)
    // What is typed next must not replace the selected text.
    this.editor.commands.focus(selection.to)

    return createBlocks => {
      stopWaiting()
      page.change(transaction => {
        const { doc } = transaction
        const blocks = createBlocks(doc.type.schema)
        if (!blocks) return
        const $place = resolveAnswer(doc, answer.position)
        if (isInList($place)) insertBesideList(closeHistory(transaction), blocks, $place.pos)
        else closeHistory(transaction).insert(placeBehindBlock($place), blocks)
      })
    }
  }
}

/** In the last line of which something is selected. */
function endOfText({ empty, $to }: Selection): number {
  // With Shift and the arrow down, a selection ends where the next line begins.
  const isBeforeLine = !empty && $to.parentOffset === 0
  return isBeforeLine ? Selection.near($to.doc.resolve($to.before()), -1).to : $to.pos
}

function paragraph(schema: Schema, text = ''): Node {
  return schema.node('paragraph', null, text ? schema.text(text) : [])
}
