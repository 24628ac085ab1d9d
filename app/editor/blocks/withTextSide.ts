import type { Node } from '@tiptap/core'
import { DOMSerializer } from '@tiptap/pm/model'

/**
 * Puts the bullets of a list or the line of a quote on the right if the text is Arabic or Hebrew. This is only drawn, not
 * stored. It is the node's own view: one that a plugin brings would have every page drawn twice.
 */
export function withTextSide(block: Node): Node {
  return block.extend({
    addNodeView:
      () =>
      ({ node }) => {
        const { dom, contentDOM } = DOMSerializer.renderSpec(document, node.type.spec.toDOM!(node))
        dom.dir = 'auto'
        return { dom, contentDOM }
      },
  })
}
