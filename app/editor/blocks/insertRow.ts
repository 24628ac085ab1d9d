import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { addRow, rowIsHeader, TableMap } from '@tiptap/pm/tables'
import { alignCells } from './alignCells'

/**
 * Adds an empty row, aligned as the others are. Above the header it becomes the header itself: markdown has no other, and
 * the file would hold the table as HTML.
 */
export function insertRow(transaction: Transaction, tableStart: number, row: number): void {
  const table = transaction.doc.nodeAt(tableStart - 1)!
  const map = TableMap.get(table)
  const isHeader = row === 0 && rowIsHeader(map, table, 0)
  const place = { left: 0, top: row, right: map.width, bottom: row + 1 }
  if (isHeader) insertHeader(transaction, tableStart, table)
  else addRow(transaction, { ...place, table, map, tableStart }, row)
  alignCells(transaction, tableStart, isHeader ? { ...place, bottom: 2 } : place, table)
}

/** The former header becomes an ordinary row. */
function insertHeader(transaction: Transaction, tableStart: number, table: Node): void {
  const { tableCell, tableHeader, tableRow } = table.type.schema.nodes
  table.firstChild!.forEach(({ attrs }, offset) => {
    transaction.setNodeMarkup(tableStart + 1 + offset, tableCell, attrs)
  })
  const names = Array.from({ length: TableMap.get(table).width }, () => tableHeader!.createAndFill()!)
  transaction.insert(tableStart, tableRow!.create(null, names))
}
