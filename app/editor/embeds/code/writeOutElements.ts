import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { textOfElement } from '../../paste/CopiedText'

/** Before lines become code, which holds nothing but text: the links and formulas in them stay as title or source. */
export function writeOutElements(transaction: Transaction): void {
  const { $from, $to } = transaction.selection
  const found: { element: Node; position: number }[] = []
  transaction.doc.nodesBetween($from.start(), $to.end(), (element, position) => {
    if (element.isInline && element.isLeaf && !element.isText) found.push({ element, position })
  })
  for (const { element, position } of found.toReversed()) {
    const text = element.type.name === 'hardBreak' ? '\n' : textOfElement(element)
    transaction.insertText(text, position, position + element.nodeSize)
  }
}
