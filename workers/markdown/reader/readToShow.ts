import type { Node } from '@tiptap/pm/model'
import { mostBlocks, TooManyBlocks } from '@/shared/markdown/takeRoom'
import type { ConversionContext } from '../ConversionContext'
import { readMarkdown } from './readMarkdown'

/** Reads a file to be shown. Throws `TooManyBlocks` where it holds too much for that. */
export function readToShow(markdown: string, context: ConversionContext): Node {
  return readMarkdown(markdown, { ...context, room: { blocks: mostBlocks } })
}

/** Whether this page has the lines of its file as they are, because that holds too much. */
export function isShownAsLines(page: Node, markdown: string, context: ConversionContext): boolean {
  const mayHoldTooMuch = (markdown.match(/[\r\n|]/g)?.length ?? 0) >= mostBlocks
  if (!mayHoldTooMuch || page.content.content.some(block => block.type.name !== 'paragraph')) return false
  try {
    readToShow(markdown, context)
    return false
  } catch (error) {
    return error instanceof TooManyBlocks
  }
}
