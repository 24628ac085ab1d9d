import type { Node } from '@tiptap/pm/model'
import { freeBlanks } from './freeBlanks'
import { createParagraph } from '../pageNodes'

/** A paragraph for every line of the text. An image or an issue in it becomes a block between its two parts. */
export function toParagraphs(nodes: readonly Node[]): Node[] {
  const blocks: Node[] = []
  const cutsMarks = nodes.some(node => node.marks.length && node.text?.includes('\n'))
  let line: Node[] = []
  let afterBlock = false

  const endLine = (beforeBlock: boolean) => {
    const trimmed = trimLine(line, afterBlock, beforeBlock)
    const content = cutsMarks ? freeBlanks(trimmed) : trimmed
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

/** The blanks beside a block that stood in the text separate nothing any more. */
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
