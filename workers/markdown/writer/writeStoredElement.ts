import type { Node } from '@tiptap/pm/model'
import { createNode } from '@/shared/markdown/pageNodes'
import { writePageHtml } from '@/shared/pageHtml/writePageHtml'

/**
 * Writes what markdown has no form for as pages store it, on one line. An event without a file, for example, is
 * `<inline-event id="…">Lunch</inline-event>`. Programs that do not know the element show the `label` in it.
 */
export function writeStoredElement(node: Node, label = ''): string {
  const block = node.isBlock ? node : createNode('paragraph', null, [node.mark([])])
  const html = writePageHtml(createNode('doc', null, [block])).replaceAll('\n', '&#10;')
  const element = node.isBlock ? html : html.slice('<p>'.length, -'</p>'.length)
  // A backslash at its end would make text of the closing tag.
  const text = label.replace(/(?<!\\)\\+$/, signs => '&#92;'.repeat(signs.length))
  return text ? element.replace('></', () => `>${text}</`) : element
}
