import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { goBelow, insertBlocks } from '../insertBlocks'

export function isPicture({ type }: Node): boolean {
  return type.name === 'image' || type.name === 'imageComponent'
}

/** Puts pictures, and what was copied with them, in place of the selection. Returns the position of the last block. */
export function insertPictures(transaction: Transaction, blocks: readonly Node[]): number | null {
  const { empty, $from } = transaction.selection
  const isAboveText = empty && $from.parentOffset === 0 && $from.parent.content.size > 0
  const last = insertBlocks(transaction, blocks)
  if (!isAboveText) makeRoomForText(transaction)
  return last
}

/** What is typed next belongs below a picture, and not to the text that comes there. */
export function makeRoomForText(transaction: Transaction): void {
  const { $from } = transaction.selection
  if (!$from.parent.isTextblock || $from.parentOffset > 0 || $from.parent.content.size === 0) return
  let { depth } = $from
  while (depth > 1 && $from.index(depth - 1) === 0) depth--
  const below = $from.before(depth)
  const { nodeBefore } = transaction.doc.resolve(below)
  if (nodeBefore && isPicture(nodeBefore)) goBelow(transaction, below)
}
