import { spacingOf } from './displayOf'
import type { Around, ReadShown } from './ShownLines'

/** A table with everything that its cells show. Its title is a line above it. */
export function readShownTable(table: HTMLTableElement, around: Around, read: ReadShown): Element[] {
  const page = table.ownerDocument
  const written = page.createElement('table')
  // The widths of its columns.
  for (const columns of table.querySelectorAll(':scope > colgroup')) written.append(columns.cloneNode(true))
  const body = written.createTBody()
  for (const row of table.rows) {
    if (row.cells.length > 0) body.insertRow().append(...Array.from(row.cells, cell => readCell(cell, around, read)))
  }
  const above = table.caption ? read(table.caption, around) : []
  return body.rows.length > 0 ? [...above, written] : above
}

function readCell(cell: HTMLTableCellElement, around: Around, read: ReadShown): Element {
  const written = cell.cloneNode() as Element
  const blocks = read(cell, { ...around, spacing: spacingOf(cell, around.spacing), line: 'p' })
  written.append(...(blocks.length ? blocks : [cell.ownerDocument.createElement('p')]))
  return written
}
