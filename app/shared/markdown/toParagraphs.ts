import type { Node } from '@tiptap/pm/model'
import { unmarkOuterBlanks } from './unmarkOuterBlanks'
import { createParagraph } from './pageNodes'

/**
 * Makes a paragraph of every line of a text. An image or an issue in it becomes a block of its own:
 * "see ![](a.png) here" is the paragraph "see", the image, and the paragraph "here".
 */
export function toParagraphs(nodes: readonly Node[]): Node[] {
  const blocks: Node[] = []
  const cutsMarks = nodes.some(node => node.marks.length && node.text?.includes('\n'))
  let line: Node[] = []
  let afterBlock = false

  const endLine = (beforeBlock: boolean) => {
    const trimmed = trimLine(line, afterBlock, beforeBlock)
    const content = cutsMarks ? unmarkOuterBlanks(trimmed) : trimmed
    if (content.length || !(afterBlock || beforeBlock)) blocks.push(createParagraph(content))
    line = []
    afterBlock = beforeBlock
  }

  for (const node of nodes) {
    if (node.isBlock) {
      endLine(true)
      blocks.push(node)
    } else if (node.isText && node.text!.includes('\n')) {
      node.text!.split('\n').forEach((text, at) => {
        if (at > 0) endLine(false)
        if (text) line.push(withText(node, text))
      })
    } else {
      line.push(node)
    }
  }
  endLine(false)
  return blocks
}

/** Takes away the blanks between the text and an image that stood beside it. */
function trimLine(line: Node[], atStart: boolean, atEnd: boolean): Node[] {
  if (!atStart && !atEnd) return line
  const trimmed = [...line]
  if (atStart) replaceText(trimmed, 0, text => text.trimStart())
  if (atEnd) replaceText(trimmed, trimmed.length - 1, text => text.trimEnd())
  return trimmed
}

function replaceText(line: Node[], at: number, change: (text: string) => string): void {
  const node = line[at]
  if (!node?.isText) return
  const text = change(node.text!)
  line.splice(at, 1, ...(text ? [withText(node, text)] : []))
}

function withText(node: Node, text: string): Node {
  return node.type.schema.text(text, node.marks)
}
