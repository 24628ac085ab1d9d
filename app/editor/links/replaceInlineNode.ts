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

/** By the node's own place: the selection may be anywhere. With the focus, the caret comes behind what is new. */
export function replaceInlineNode(view: InlineViewProps, next: Node | null, takesFocus = true): void {
  const { editor } = view
  const position = removeInlineNode(view)
  if (position === null) return

  const { tr } = editor.state
  if (next) tr.insert(position, next)
  if (takesFocus) tr.setSelection(TextSelection.near(tr.doc.resolve(position + (next?.nodeSize ?? 0))))
  editor.view.dispatch(tr)
  if (takesFocus) editor.view.focus()
}
