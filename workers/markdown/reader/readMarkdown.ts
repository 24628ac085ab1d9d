import type { Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { splitLines } from '../lastLine'
import { createNode, emptyParagraph } from '../pageNodes'
import { readBlocks } from './readBlocks'
import { findDefinitions } from './findDefinitions'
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
  const blocks = readBlocks(lines, {
    place: 'page',
    context: { ...context, definitions: Object.assign(findDefinitions(lines), former) },
    taskIds: new Set(),
  })
  // Every page ends with a paragraph.
  if (blocks.at(-1)?.type !== emptyParagraph.type) blocks.push(emptyParagraph)
  return createNode('doc', null, blocks)
}
