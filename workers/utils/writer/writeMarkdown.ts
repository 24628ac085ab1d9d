import type { Node } from '@tiptap/pm/model'
import { setApart } from '../blockStarts'
import type { ConversionContext } from '../ConversionContext'
import { findDefinitions } from '../reader/findDefinitions'
import { writeBlocks } from './writeBlocks'

/** The text of a page's file. Every paragraph is a line, and the last one has no line end of its own. */
export function writeMarkdown(page: Node, context: ConversionContext): string {
  const texts = page.content.content.map(block => (block.type.name === 'paragraph' ? block.textContent : ''))
  const lines = writeBlocks(page, { ...context, definitions: findDefinitions(texts) })
  if (setApart.has(page.lastChild?.type.name ?? '')) lines.push('')
  return lines.join('\n')
}
