import type { InlineViewProps } from '../createInlineView'
import { replaceInlineNode } from '../links/replaceInlineNode'

/** Leaves the address of a mention, as a link. One without an address stays: it is all that the page has. */
export function replaceForPlainLink(view: InlineViewProps): void {
  const { editor, node } = view
  const href = String(node.attrs.url ?? '')
  if (!href || editor.isDestroyed || !editor.isEditable) return
  replaceInlineNode(view, editor.schema.text(href, editor.schema.mark('link', { href }).addToSet(node.marks)), false)
}
