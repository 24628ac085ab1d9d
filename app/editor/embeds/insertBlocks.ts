import { Fragment, Slice, type Node } from '@tiptap/pm/model'
import { Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { insertPoint } from '@tiptap/pm/transform'
import { caretBetweenBlocks } from '../blocks/GapCursorFocus'
import { insertBesideList, isInList, removeEmptyItem } from '../lists/insertBesideList'

/**
 * Replaces a range by blocks, such as an image or a table, and puts the caret behind them, or at the end of their text.
 * In the middle of a text they go beside the line, and an empty line is replaced. In a list they go between two items,
 * see `insertBesideList`.
 *
 * Returns the position of the last block, or null if nothing could be inserted.
 */
export function insertBlocks(
  transaction: Transaction,
  blocks: readonly Node[],
  { from, to }: { from: number; to: number } = transaction.selection,
): number | null {
  const last = blocks.at(-1)!
  const { doc, steps } = transaction
  const firstStep = steps.length
  if (isInList(doc.resolve(from))) insertBesideList(transaction.delete(from, to), blocks, from)
  else {
    const isInText = from === to && doc.resolve(from).parent.content.size > 0
    const besideLine = isInText ? insertPoint(doc, from, last.type) : null
    transaction.replaceRange(besideLine ?? from, besideLine ?? to, new Slice(Fragment.from(blocks), 0, 0))
    if (from < to) removeEmptyItem(transaction, transaction.mapping.slice(firstStep).map(to))
  }
  return steps.length === firstStep ? null : caretBehind(transaction, last)
}

/** Puts the caret behind a block that was just inserted, or at the end of its text. Returns the block's position. */
export function caretBehind(transaction: Transaction, block: Node): number | null {
  let position = null as number | null
  transaction.doc.descendants((node, at) => {
    if (node === block) position = at
    return position === null && !node.isTextblock
  })
  if (position === null) return null
  const $behind = transaction.doc.resolve(position + block.nodeSize)
  transaction.setSelection(block.isAtom ? caretBetweenBlocks($behind, 1) : Selection.near($behind, -1))
  return position
}

/** Puts the caret into a line of its own behind a block. An empty line that is there will do. */
export function goBelow(transaction: Transaction, behind: number): void {
  const next = transaction.doc.resolve(behind).nodeAfter
  const isLine = next?.type.name === 'paragraph' && next.content.size === 0
  if (!isLine) transaction.insert(behind, transaction.doc.type.schema.nodes.paragraph!.create())
  transaction.setSelection(TextSelection.create(transaction.doc, behind + 1))
}
