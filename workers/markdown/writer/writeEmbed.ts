import type { Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { writeImage, writeVideo } from './writeImage'
import { writeIssueBlock } from './writeIssueBlock'

/** Writes a block that is an inline element in markdown, such as `![](bay.png)`. Null for any other block. */
export function writeEmbed(block: Node, context: ConversionContext): string | null {
  switch (block.type.name) {
    case 'image':
    case 'imageComponent':
      return writeImage(block, context)
    case 'youtube':
      return writeVideo(block)
    case 'jira-issue':
      return writeIssueBlock(block, context)
    default:
      return null
  }
}
