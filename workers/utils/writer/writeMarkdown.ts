import type { Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { setApart, writeBlocks } from './writeBlocks'

/** The text of a page's file. Every paragraph is a line, and the last one has no line end of its own. */
export function writeMarkdown(page: Node, context: ConversionContext): string {
  const lines = writeBlocks(page, context)
  if (setApart.has(page.lastChild?.type.name ?? '')) lines.push('')
  return lines.join('\n')
}
