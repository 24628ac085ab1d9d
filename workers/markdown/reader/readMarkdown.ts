import type { Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { createNode, emptyParagraph } from '../pageNodes'
import { readBlocks } from './readBlocks'
import { findDefinitions } from './findDefinitions'
import type { LinkDefinitions } from './inline/lexInline'

/** The page that a file's text stands for. `former` definitions count more than the text's own. */
export function readMarkdown(markdown: string, context: ConversionContext, former?: LinkDefinitions): Node {
  const lines = markdown.split(/\r\n|\n|\r/)
  const blocks = readBlocks(lines, {
    place: 'page',
    context: { ...context, definitions: Object.assign(findDefinitions(lines), former) },
    taskIds: new Set(),
  })
  // Every page ends with a paragraph.
  if (blocks.at(-1)?.type !== emptyParagraph.type) blocks.push(emptyParagraph)
  return createNode('doc', null, blocks)
}
