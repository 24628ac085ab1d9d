import { Fragment, Slice, type Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { insertPoint } from '@tiptap/pm/transform'
import { caretBetweenBlocks } from '../blocks/GapCursorFocus'

/**
 * Puts blocks in place of the range, and the caret behind them. An empty line gives way to them, a list is divided.
 * Returns where the last one stands.
 */
export function insertBlocks(
  transaction: Transaction,
  blocks: Node[],
  { from, to }: { from: number; to: number } = transaction.selection,
): number | null {
  const last = blocks.at(-1)!
  const { doc, steps } = transaction
  const isInText = from === to && doc.resolve(from).parent.content.size > 0
  const besideLine = isInText ? insertPoint(doc, from, last.type) : null
  const firstStep = steps.length
  transaction.replaceRange(besideLine ?? from, besideLine ?? to, new Slice(Fragment.from(blocks), 0, 0))
  if (steps.length === firstStep) return null

  let position = null as number | null
  transaction.doc.descendants((node, at) => {
    if (node === last) position = at
    return position === null && !node.isTextblock
  })
  if (position !== null)
    transaction.setSelection(caretBetweenBlocks(transaction.doc.resolve(position + last.nodeSize), 1))
  return position
}
