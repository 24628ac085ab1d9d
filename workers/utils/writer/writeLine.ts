import type { Fragment, Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { isSameText, prepareLine } from './compareText'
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
  const nodes = prepareLine(content)
  let line = ''
  for (const caution of cautions) {
    line = writeInline(nodes, { context, caution }).replaceAll('\n', ' ')
    const found = readBack(line)
    if (found && isSameText(found, nodes)) return line
  }
  return line
}
