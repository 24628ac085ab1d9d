import type { Node } from '@tiptap/pm/model'
import { setApart } from '../blockStarts'
import type { ConversionContext } from '../ConversionContext'
import { findDefinitions } from '../reader/findDefinitions'
import { writeBlocks } from './writeBlocks'

/** The text of a page's file. Every paragraph is a line, and the last one has no line end of its own. */
export function writeMarkdown(page: Node, context: ConversionContext): string {
  const lines = writeBlocks(page, { ...context, definitions: findDefinitions(textsOf(page)) })
  if (setApart.has(page.lastChild?.type.name ?? '')) lines.push('')
  return lines.join('\n')
}

/** Of the paragraphs: in them stand the addresses that links refer to by name. */
export function textsOf(page: Node): string[] {
  return page.content.content.map(block => (block.type.name === 'paragraph' ? block.textContent : ''))
}
