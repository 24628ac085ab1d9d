import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { TableMap, type Rect } from '@tiptap/pm/tables'
import { alignmentsOf } from '@/shared/pageHtml/alignmentsOf'

/**
 * Aligns the new cells in this part of a table as their columns were in the table `before`. A column that had no alignment
 * has the one that its file will say: that of the new cells, if they are its first.
 */
export function alignCells(transaction: Transaction, tableStart: number, part: Rect, before: Node): void {
  const table = transaction.doc.nodeAt(tableStart - 1)!
  const map = TableMap.get(table)
  const [former, present] = [alignmentsOf(before), alignmentsOf(table)]
  // The first row holds the names.
  const areFirst = part.top < 2
  for (const cell of map.cellsInRect(part)) {
    const column = map.colCount(cell)
    transaction.setNodeAttribute(tableStart + cell, 'align', former[column] ?? (areFirst ? present[column] : null))
  }
}
