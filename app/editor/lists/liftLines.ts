import type { Editor } from '@tiptap/core'
import { NodeRange } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { liftTarget } from '@tiptap/pm/transform'

/**
 * Takes the selected lines one list outwards. Out of the last list they come as paragraphs, also the tasks: the
 * engine can do that only with one line at a time.
 */
export function liftLines(editor: Editor): boolean {
  const { selection, tr } = editor.state
  const range = selection.$from.blockRange(selection.$to, node => node.firstChild?.type.name === 'listItem')
  if (!range) return false
  const isNested = selection.$from.node(range.depth - 1).type.name === 'listItem'
  if (isNested) return editor.commands.liftListItem('listItem')

  const ends: number[] = []
  range.parent.forEach((item, offset, index) => {
    const start = selection.$from.start(range.depth) + offset
    if (index >= range.startIndex && index < range.endIndex) ends.push(start + item.nodeSize)
  })
  // From the last to the first, so that the positions of the others stay right.
  for (const end of ends.reverse()) liftItem(tr, end)
  editor.view.dispatch(tr.scrollIntoView())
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
