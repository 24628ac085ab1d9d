import type { Node, ResolvedPos } from '@tiptap/pm/model'

/** The number of the item with this line. Items without numbers count as the first. */
export function itemNumber($line: ResolvedPos): number {
  const { type, attrs } = $line.node(-2)
  return type.name === 'orderedList' ? Number(attrs.start) + $line.index(-2) : 1
}

/** The number that counts on from the last list above this position. */
export function nextNumber(doc: Node, position: number): number {
  let next = 1
  doc.nodesBetween(0, position, ({ type, attrs, childCount, isTextblock }) => {
    const isNumbered = type.name === 'orderedList'
    if (isNumbered) next = Number(attrs.start) + childCount
    return !isNumbered && !isTextblock
  })
  return next
}
