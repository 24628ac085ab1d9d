import type { Node } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import type { InlineViewProps } from '../createInlineView'

/** Takes a field out of the page and tells where it stood. Undoing does not bring it back: it would take the keys again. */
export function removeInlineNode({ editor, getPos }: InlineViewProps): number | null {
  const position = getPos()
  if (position === undefined || editor.isDestroyed) return null
  editor.view.dispatch(editor.state.tr.delete(position, position + 1).setMeta('addToHistory', false))
  return position
}

/**
 * By the node's own place: the selection may be anywhere. The caret comes behind what is new, unless a person writes
 * elsewhere by then.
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
