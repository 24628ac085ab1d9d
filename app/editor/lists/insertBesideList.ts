import { Fragment, type Node, type ResolvedPos } from '@tiptap/pm/model'
import type { Selection, Transaction } from '@tiptap/pm/state'

export function isInList($position: ResolvedPos): boolean {
  return $position.parent.isTextblock && $position.node(-1)?.type.name === 'listItem'
}

/** Whether the caret is in an item without text and nested lists. */
export function isEmptyItem({ empty, $from }: Selection): boolean {
  return empty && isInList($from) && $from.parent.content.size === 0 && $from.node(-1).childCount === 1
}

/**
 * Inserts blocks beside the item with the given position. An item can only hold one line and nested lists, so an image
 * or table splits the outermost list between two items. A numbered list continues its numbers behind the blocks, and an
 * empty item is replaced.
 *
 * Example: an image that is inserted at "2. Pack" goes below this item, and the list continues with "3.".
 */
export function insertBesideList(transaction: Transaction, blocks: readonly Node[], position: number): void {
  const $line = transaction.doc.resolve(position)
  let depth = 1
  while ($line.node(depth).type.name !== 'listItem') depth++
  const goesBefore = $line.depth === depth + 1 && $line.parentOffset === 0
  const firstStep = transaction.steps.length
  const place = partList(transaction, goesBefore ? $line.before(depth) : $line.after(depth))
  transaction.insert(place, blocks)
  const lastStep = transaction.steps.length
  removeEmptyItem(transaction, transaction.mapping.slice(firstStep).map(position))
  setNumbersApart(transaction, transaction.mapping.slice(lastStep).map(place + Fragment.from(blocks).size, -1))
}

/**
 * Splits the list between two items and returns the position between the parts. At an end of the list nothing is split.
 */
function partList(transaction: Transaction, betweenItems: number): number {
  const $place = transaction.doc.resolve(betweenItems)
  const { type, attrs } = $place.parent
  if (!$place.nodeBefore) return $place.before()
  if (!$place.nodeAfter) return $place.after()
  const numbers = 'start' in attrs ? { start: Number(attrs.start) + $place.index() } : {}
  transaction.split(betweenItems, 1, [{ type, attrs: { ...attrs, ...numbers } }])
  return betweenItems + 1
}

export function removeEmptyItem(transaction: Transaction, position: number): void {
  const $line = transaction.doc.resolve(position)
  if (!isInList($line) || $line.parent.content.size > 0 || $line.node(-1).childCount > 1) return
  const depth = $line.node(-2).childCount > 1 ? -1 : -2
  transaction.delete($line.before(depth), $line.after(depth))
}

/**
 * Puts an empty line before a list that does not start at 1. In markdown, "2." only begins a list after an empty line.
 */
function setNumbersApart(transaction: Transaction, position: number): void {
  const { nodeAfter } = transaction.doc.resolve(position)
  if (nodeAfter?.type.name !== 'orderedList' || nodeAfter.attrs.start === 1) return
  transaction.insert(position, nodeAfter.type.schema.node('paragraph'))
}
