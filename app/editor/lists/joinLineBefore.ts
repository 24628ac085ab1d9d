import type { Editor } from '@tiptap/core'
import { Selection, TextSelection } from '@tiptap/pm/state'

/**
 * Joins the line of the caret with the line of a list that ends right before the given position. Answers false when
 * there is something else: an image between the two must not go with it.
 */
export function joinLineBefore(editor: Editor, position: number): boolean {
  const { doc, selection, tr } = editor.state
  const before = Selection.findFrom(doc.resolve(position), -1)
  if (!(before instanceof TextSelection) || before.$from.node(-1)?.type.name !== 'listItem') return false

  editor.view.dispatch(tr.delete(before.from, selection.from).scrollIntoView())
  return true
}
