import type { Node } from '@tiptap/pm/model'
import { definitionPattern } from '../blockStarts'
import type { ConversionContext } from '../ConversionContext'
import { createNode, emptyParagraph } from '../pageNodes'
import { readBlocks } from './readBlocks'
import type { LinkDefinitions } from './inline/lexInline'

/** The page that a file's text stands for. */
export function readMarkdown(markdown: string, context: ConversionContext): Node {
  const lines = markdown.split(/\r\n|\n|\r/)
  const definitions = markdown.includes(']:') ? findDefinitions(lines) : undefined
  const blocks = readBlocks(lines, { place: 'page', context, definitions, taskIds: new Set() })
  // Every page ends with a paragraph.
  if (blocks.at(-1)?.type !== emptyParagraph.type) blocks.push(emptyParagraph)
  return createNode('doc', null, blocks)
}

/** Addresses that links elsewhere refer to by name. The lines stay in the page: they are text like any other. */
function findDefinitions(lines: string[]): LinkDefinitions {
  const definitions = Object.create(null) as LinkDefinitions
  for (const line of lines) {
    const match = definitionPattern.exec(line)
    if (match) definitions[match[1]!.trim().replace(/\s+/g, ' ').toLowerCase()] ??= { href: match[2]!, title: match[3] }
  }
  return definitions
}
