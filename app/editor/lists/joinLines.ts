import type { Editor } from '@tiptap/core'
import { Selection, TextSelection, type Transaction } from '@tiptap/pm/state'

/**
 * Joins the line at the caret with the list item that ends right before the position. False if something else is there:
 * an image between the two must not be deleted.
 */
export function joinLineBefore(editor: Editor, position: number): boolean {
  const { doc, selection } = editor.state
  const before = Selection.findFrom(doc.resolve(position), -1)
  return isListLine(before) && joinLines(editor, before.from, selection.from)
}

/** Joins the list item that begins right after the line at the caret with that line. */
export function joinLineAfter(editor: Editor): boolean {
  const { doc, selection } = editor.state
  const after = Selection.findFrom(doc.resolve(selection.$from.after()), 1)
  return isListLine(after) && joinLines(editor, selection.from, after.from)
}

function isListLine(selection: Selection | null): selection is TextSelection {
  return selection instanceof TextSelection && selection.$from.node(-1)?.type.name === 'listItem'
}

function joinLines(editor: Editor, from: number, to: number): boolean {
  const { tr } = editor.state
  tr.delete(from, to)
  joinListsAround(tr)
  editor.view.dispatch(tr.scrollIntoView())
  return true
}

/** Nested lists of the removed item are kept, below the item that got its text. */
function joinListsAround(transaction: Transaction): void {
  const { $from } = transaction.selection
  for (let depth = $from.depth - 1; depth > 0; depth--) {
    const end = $from.after(depth)
    const next = transaction.doc.resolve(end).nodeAfter
    const isList = $from.node(depth).firstChild?.type.name === 'listItem'
    if (isList && next?.type === $from.node(depth).type) transaction.join(end)
  }
}
