import type { Node } from '@tiptap/pm/model'
import { createNode, emptyParagraph } from '@/shared/markdown/pageNodes'
import { readBlocks } from '@/shared/markdown/readBlocks'
import type { ConversionContext } from '../ConversionContext'
import { splitLines } from '../lastLine'
import { findDefinitions } from './findDefinitions'
import { readingOf } from './readingOf'
import type { LinkDefinitions } from './inline/lexInline'

/**
 * Reads the markdown of a file, which comes without its front matter, into the page that it stands for.
 *
 * Example: "# Trip\nRome\n\nParis" is a heading, the paragraph "Rome", an empty paragraph, and the paragraph "Paris".
 * Unlike in other markdown every line of text is a paragraph of its own. What a page cannot hold, such as `<video>`,
 * stays text as it was written, so that it returns to the file unchanged.
 *
 * The addresses in `former` are preferred to those that the text itself defines for its links, as in `[plan]: Plan.md`.
 */
export function readMarkdown(markdown: string, context: ConversionContext, former?: LinkDefinitions): Node {
  const lines = splitLines(markdown)
  const definitions = Object.assign(findDefinitions(lines), former)
  const blocks = readBlocks(lines, readingOf({ ...context, definitions }))
  // Every page ends with a paragraph.
  if (blocks.at(-1)?.type.name !== 'paragraph') blocks.push(emptyParagraph())
  return createNode('doc', null, blocks)
}
