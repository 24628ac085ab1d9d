import type { Node } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import type { InlineViewProps } from '../createInlineView'

/**
 * Removes a search field from the page and returns its position. This is not an undo step: undo would bring the field
 * back, and it would take the focus.
 */
export function removeInlineNode({ editor, getPos }: InlineViewProps): number | null {
  const position = getPos()
  if (position === undefined || editor.isDestroyed) return null
  editor.view.dispatch(editor.state.tr.delete(position, position + 1).setMeta('addToHistory', false))
  return position
}

/**
 * Replaces a search field by what was chosen. The node is found by its own position, since the selection may be
 * elsewhere. The caret goes behind the new node, unless the person writes elsewhere by now.
 */
export function replaceInlineNode(view: InlineViewProps, next: Node | null, mayTakeFocus = true): void {
  const { editor } = view
  const takesFocus = mayTakeFocus && hasFocusInside(view)
  const position = removeInlineNode(view)
  if (position === null) return

  const { tr } = editor.state
  if (next) tr.insert(position, next)
  if (takesFocus) tr.setSelection(TextSelection.near(tr.doc.resolve(position + (next?.nodeSize ?? 0))))
  editor.view.dispatch(tr)
  if (takesFocus) editor.view.focus()
}

function hasFocusInside({ editor, getPos }: InlineViewProps): boolean {
  const position = getPos()
  return position !== undefined && Boolean(editor.view.nodeDOM(position)?.contains(document.activeElement))
}
