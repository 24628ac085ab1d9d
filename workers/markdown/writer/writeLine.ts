import type { Fragment, Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { findHtmlNames } from './htmlInText'
import { isSameLine } from './isSameText'
import { cautions } from './Writing'
import { writeInline } from './writeInline'

/**
 * The text of one line in the plainest form that reads back as the same. `readBack` reads a candidate as the reader
 * will find it, or answers nothing when it would be something else altogether.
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
    // Behind a list's sign two dashes would make a rule.
    if (caution.signs && /^[ \t]*[-_][-_ \t]*$/.test(line)) line = `\\${line}`
    const found = readBack(line)
    if (found && isSameLine(found, nodes, context)) return line
  }
  return line
}
