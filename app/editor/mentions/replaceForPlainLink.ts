import type { InlineViewProps } from '../createInlineView'
import { replaceInlineNode } from '../links/replaceInlineNode'

/**
 * Replaces a mention by a plain link, when its issue does not exist any more. Without an address the mention stays,
 * since nothing else would be left of it.
 */
export function replaceForPlainLink(view: InlineViewProps): void {
  const { editor, node } = view
  const href = String(node.attrs.url ?? '')
  if (!href || editor.isDestroyed || !editor.isEditable) return
  replaceInlineNode(view, editor.schema.text(href, editor.schema.mark('link', { href }).addToSet(node.marks)), false)
}
