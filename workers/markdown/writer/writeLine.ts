import type { Fragment, Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { findHtmlNames } from './htmlInText'
import { isSameLine } from './isSameText'
import { cautions } from './Writing'
import { writeInline } from './writeInline'

/**
 * Writes the text of a heading or a list item, with as little escaped as possible. `readBack` reads a candidate where
 * it will stand, behind "# " or "- ", and answers null when that gives another kind of block.
 */
export function writeLine(
  content: Fragment,
  context: ConversionContext,
  readBack: (line: string) => readonly Node[] | null,
): string {
  const nodes = content.content
  const htmlNames = findHtmlNames(nodes.map(node => node.text ?? '').join(''))
  let line = ''
  for (const caution of cautions) {
    line = writeInline(nodes, { context, caution, htmlNames })
      .replaceAll('\n', ' ')
      .replace(/^[ \t]+/, '')
    // A list item with the text "--" would be `- --`, which is a rule.
    if (caution.signs && /^[ \t]*[-_][-_ \t]*$/.test(line)) line = `\\${line}`
    const found = readBack(line)
    if (found && isSameLine(found, nodes, context)) return line
  }
  return line
}
