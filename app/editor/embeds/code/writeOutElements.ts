import type { Node } from '@tiptap/pm/model'
import type { SelectionRange, Transaction } from '@tiptap/pm/state'
import { textOfElement } from '../../paste/textOfElement'

/**
 * Prepares lines that become code. Code can only hold text, so links and formulas in them are replaced by their title
 * or source.
 */
export function writeOutElements(
  transaction: Transaction,
  { $from, $to }: SelectionRange = transaction.selection,
): void {
  const found: { element: Node; position: number }[] = []
  transaction.doc.nodesBetween($from.start(), $to.end(), (element, position) => {
    if (element.isInline && element.isLeaf && !element.isText) found.push({ element, position })
  })
  for (const { element, position } of found.toReversed()) {
    const text = element.type.name === 'hardBreak' ? '\n' : textOfElement(element)
    transaction.insertText(text, position, position + element.nodeSize)
  }
}
