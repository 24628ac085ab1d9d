import type { Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { findDefinitions } from '../reader/findDefinitions'
import { writeBlocks } from './writeBlocks'

/**
 * Writes a page as the text of a new file. Where there is a file already, `writeOverSource` writes the page into its
 * text.
 *
 * Example: the heading "Trip" and the paragraphs "Rome" and "1. May" are "# Trip\nRome\n1\. May". Each paragraph is a
 * line, and text that looks like markdown is escaped, but only where it would otherwise be read as something else:
 * "a * b" stays as it is. The last line ends like all others; an empty paragraph below it is that end.
 */
export function writeMarkdown(page: Node, context: ConversionContext): string {
  const lines = writeBlocks(page, { ...context, definitions: findDefinitions(textsOf(page)) })
  if (lines.at(-1)) lines.push('')
  return lines.join('\n')
}

/** The texts of the paragraphs, among which `findDefinitions` finds lines such as `[p]: Plan.md`. */
export function textsOf(page: Node): string[] {
  return page.content.content.map(block => (block.type.name === 'paragraph' ? block.textContent : ''))
}
