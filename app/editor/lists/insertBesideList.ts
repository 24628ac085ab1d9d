import { Fragment, type Attrs, type Node, type ResolvedPos } from '@tiptap/pm/model'
import type { Selection, Transaction } from '@tiptap/pm/state'

export function isInList($position: ResolvedPos): boolean {
  return $position.parent.isTextblock && $position.node(-1)?.type.name === 'listItem'
}

/** Whether the caret is in an item that becomes no block itself: it is empty, or others are nested in it. */
export function staysItem({ empty, $from }: Selection): boolean {
  return empty && isInList($from) && ($from.parent.content.size === 0 || $from.node(-1).childCount > 1)
}

/**
 * Inserts blocks beside the item with the given position. An item can only hold one line and nested lists, so an image
 * or table splits the outermost list. What followed the item in nested lists goes on below the blocks. A numbered list
 * continues its numbers there, and an empty item is replaced.
 *
 * Example: an image that is inserted at "2. Pack" goes below this item, and the list continues with "3.".
 */
export function insertBesideList(transaction: Transaction, blocks: readonly Node[], position: number): void {
  const $line = transaction.doc.resolve(position)
  let depth = 1
  while ($line.node(depth).type.name !== 'listItem') depth++
  const goesBefore = $line.depth === depth + 1 && $line.parentOffset === 0
  const firstStep = transaction.steps.length
  const following = takeFollowing(transaction, $line, depth)
  const place = partList(transaction, goesBefore ? $line.before(depth) : transaction.doc.resolve(position).after(depth))
  const inserted = Fragment.from([...blocks, ...following])
  const end = place + inserted.size
  transaction.insert(place, inserted)
  if (following.length > 0 && following.at(-1)!.type === transaction.doc.nodeAt(end)?.type) transaction.join(end)
  const lastStep = transaction.steps.length
  removeEmptyItem(transaction, transaction.mapping.slice(firstStep).map(position))
  setNumbersApart(transaction, transaction.mapping.slice(lastStep).map(place + Fragment.from(blocks).size, -1))
}

/** Takes out what follows a nested item inside the outermost one, and answers it as lists of that level. */
function takeFollowing(transaction: Transaction, $line: ResolvedPos, outermost: number): Node[] {
  const lists: Node[] = []
  for (let depth = $line.depth - 2; depth > outermost; depth -= 2) {
    const [list, item] = [$line.node(depth), $line.node(depth - 1)]
    const next = $line.index(depth) + 1
    const rest = list.type.create(attributesFrom(list, next), list.children.slice(next))
    for (const each of [rest, ...item.children.slice($line.index(depth - 1) + 1)]) {
      const last = lists.at(-1)
      if (last?.type === each.type) lists[lists.length - 1] = last.copy(last.content.append(each.content))
      else if (each.childCount > 0) lists.push(each)
    }
  }
  if (lists.length > 0) transaction.delete($line.after($line.depth - 1), $line.end(outermost))
  return lists
}

/**
 * Splits the list between two items and returns the position between the parts. At an end of the list nothing is split.
 */
function partList(transaction: Transaction, betweenItems: number): number {
  const $place = transaction.doc.resolve(betweenItems)
  const { parent } = $place
  if (!$place.nodeBefore) return $place.before()
  if (!$place.nodeAfter) return $place.after()
  transaction.split(betweenItems, 1, [{ type: parent.type, attrs: attributesFrom(parent, $place.index()) }])
  return betweenItems + 1
}

/** Those of a list that begins with this item, and keeps its number. */
function attributesFrom({ attrs }: Node, index: number): Attrs {
  return 'start' in attrs ? { ...attrs, start: Number(attrs.start) + index } : attrs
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
