import type { Node } from '@tiptap/pm/model'
import { isEmptyParagraph } from '@/shared/markdown/pageNodes'

/*
 * The last line of a file ends like all others. So "a" and "a\n" are the same page, and an empty paragraph at the end of a
 * page, below a text, is no more than that end.
 */

export function splitLines(markdown: string): string[] {
  const lines = markdown.split(/\r\n|\n|\r/)
  return lines.length > 1 && !lines.at(-1) && lines.at(-2) ? lines.slice(0, -1) : lines
}

export function withoutLineEnd(blocks: readonly Node[]): readonly Node[] {
  const [last, above] = [blocks.at(-1), blocks.at(-2)]
  const isLineEnd = last && above && isEmptyParagraph(last) && isTextLine(above)
  return isLineEnd ? blocks.slice(0, -1) : blocks
}

export function isTextLine(block: Node): boolean {
  return block.type.name === 'paragraph' && !isEmptyParagraph(block)
}
