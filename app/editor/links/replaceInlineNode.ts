import { Fragment, type Node } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import type { InlineViewProps } from '../createInlineView'

/** By the node's own place: the selection may be anywhere. With the focus, the caret comes behind what is new. */
export function replaceInlineNode({ editor, getPos }: InlineViewProps, next: Node | null, takesFocus = true): void {
  const position = getPos()
  if (position === undefined || editor.isDestroyed) return

  const content = Fragment.from(next)
  const transaction = editor.state.tr.replaceWith(position, position + 1, content)
  if (takesFocus) transaction.setSelection(TextSelection.create(transaction.doc, position + content.size))
  editor.view.dispatch(transaction)
  if (takesFocus) editor.view.focus()
}
