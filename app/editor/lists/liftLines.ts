import type { Editor } from '@tiptap/core'
import { NodeRange } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { liftTarget } from '@tiptap/pm/transform'

/** Takes the selected lines one list outwards. */
export function liftLines(editor: Editor): boolean {
  const { tr } = editor.state
  const isLifted = liftOutOfLists(tr)
  if (isLifted) editor.view.dispatch(tr.scrollIntoView())
  return isLifted || editor.commands.liftListItem('listItem')
}

/**
 * Out of the last list the selected lines come as paragraphs, also the tasks: the engine can do that only with one line
 * at a time. Answers false where they are in no list, or in one that lies in another.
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
  // From the last to the first, so that the positions of the others stay right.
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
