import type { Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { createNode, emptyParagraph } from '../pageNodes'
import { readBlocks } from './readBlocks'
import { findDefinitions } from './findDefinitions'

/** The page that a file's text stands for. */
export function readMarkdown(markdown: string, context: ConversionContext): Node {
  const lines = markdown.split(/\r\n|\n|\r/)
  const blocks = readBlocks(lines, {
    place: 'page',
    context: { ...context, definitions: findDefinitions(lines) },
    taskIds: new Set(),
  })
  // Every page ends with a paragraph.
  if (blocks.at(-1)?.type !== emptyParagraph.type) blocks.push(emptyParagraph)
  return createNode('doc', null, blocks)
}
