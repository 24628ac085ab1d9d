import type { Editor } from '@tiptap/core'
import { NodeRange } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { liftTarget } from '@tiptap/pm/transform'

/** Moves the selected items out by one list. */
export function liftLines(editor: Editor): boolean {
  const { tr } = editor.state
  const isLifted = liftOutOfLists(tr)
  if (isLifted) editor.view.dispatch(tr.scrollIntoView())
  return isLifted || editor.commands.liftListItem('listItem')
}

/**
 * Turns selected items of a list that is not nested into paragraphs, tasks included. The engine can only do this with
 * one line at a time. False if the selection is in a nested list or in none.
 */
export function liftOutOfLists(transaction: Transaction): boolean {
  const { $from, $to } = transaction.selection
  const range = $from.blockRange($to, node => node.firstChild?.type.name === 'listItem')
  if (!range || $from.node(range.depth - 1).type.name === 'listItem') return false

  const ends: number[] = []
  range.parent.forEach((item, offset, index) => {
    const start = $from.start(range.depth) + offset
    if (index >= range.startIndex && index < range.endIndex) ends.push(start + item.nodeSize)
  })
  // Goes from the last item to the first, since a change moves everything behind it.
  for (const end of ends.reverse()) liftItem(transaction, end)
  return true
}

function liftItem(transaction: Transaction, end: number): void {
  const { doc } = transaction
  const start = end - doc.resolve(end).nodeBefore!.nodeSize
  const $start = doc.resolve(start + 1)
  const content = new NodeRange($start, doc.resolve(end - 1), $start.depth)
  const target = liftTarget(content)
  if (target === null) return
  transaction.setNodeMarkup(start + 1, doc.type.schema.nodes.paragraph).lift(content, target)
}
