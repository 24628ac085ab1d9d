import type { Node } from '@tiptap/pm/model'
import { writePageHtml } from '@/shared/pageHtml/writePageHtml'
import { createNode } from '../pageNodes'

/**
 * What markdown has no form for is written as the page stores it, on one line, and read back from that. `label` shows
 * in programs that do not know the element.
 */
export function writeStoredElement(node: Node, label = ''): string {
  const block = node.isBlock ? node : createNode('paragraph', null, [node.mark([])])
  const html = writePageHtml(createNode('doc', null, [block])).replaceAll('\n', '&#10;')
  const element = node.isBlock ? html : html.slice('<p>'.length, -'</p>'.length)
  return label ? element.replace('></', () => `>${label}</`) : element
}
