import { sumBy } from 'lodash-es'
import { displayOf, spacingOf } from './displayOf'
import type { Around, ReadShown } from './ShownLines'

/** A table with everything that its cells show. Its title is a line above it. */
export function readShownTable(table: HTMLTableElement, around: Around, read: ReadShown): Element[] {
  const page = table.ownerDocument
  if (isLayout(table)) return [...table.rows].flatMap(({ cells }) => [...cells].flatMap(cell => read(cell, around)))
  const written = page.createElement('table')
  // The widths of its columns.
  for (const columns of table.querySelectorAll(':scope > colgroup')) written.append(columns.cloneNode(true))
  const body = written.createTBody()
  for (const row of table.rows) {
    const cells = isShown(row) ? [...row.cells].filter(isShown) : []
    if (cells.length > 0) body.insertRow().append(...cells.map(cell => readCell(cell, around, read)))
  }
  limitSpans(body)
  fillRows(body)
  nameColumns(body)
  const above = table.caption ? read(table.caption, around) : []
  return body.rows.length > 0 ? [...above, written] : above
}

/** Mails are laid out in tables. One with a single column has nothing that a reader would take for a table. */
function isLayout(table: HTMLTableElement): boolean {
  const isOnlyLayout = table.matches('[role="presentation"], [role="none"]') || table.querySelector('table') !== null
  return isOnlyLayout && [...table.rows].every(({ cells }) => cells.length === 1)
}

function isShown(part: HTMLElement): boolean {
  return displayOf(part) !== 'none'
}

/** A title has `colspan="99"` or "100%" to cover all columns, however many there are. The engine would make 99. */
function limitSpans({ rows }: HTMLTableSectionElement): void {
  const widths = Array.from(rows, ({ cells }) => (cells.length > 1 ? sumBy(cells, 'colSpan') : 1))
  const widest = Math.max(...widths)
  for (const [at, { cells }] of [...rows].entries()) {
    for (const cell of cells) {
      cell.colSpan = Math.min(cell.colSpan, widest)
      // Zero means all rows below.
      cell.rowSpan = Math.min(cell.rowSpan || rows.length, rows.length - at)
    }
  }
}

/** Gives short rows their last cells. The engine would put them before the others, which then stand in other columns. */
function fillRows({ rows, ownerDocument }: HTMLTableSectionElement): void {
  const widths = Array.from(rows, () => 0)
  for (const [at, { cells }] of [...rows].entries()) {
    for (const { colSpan, rowSpan } of cells) {
      for (let row = at; row < at + rowSpan; row++) widths[row]! += colSpan
    }
  }
  const width = Math.max(...widths)
  for (const [at, row] of [...rows].entries()) {
    for (let missing = width - widths[at]!; missing > 0; missing--) {
      row.insertCell().append(ownerDocument.createElement('p'))
    }
  }
}

/** Spreadsheets and word processors don't say that a row names the columns. */
function nameColumns({ rows }: HTMLTableSectionElement): void {
  const cells = [...(rows[0]?.cells ?? [])]
  if (rows.length < 2 || cells.length < 2 || !cells.every(isName)) return
  for (const cell of cells) cell.outerHTML = cell.outerHTML.replace(/^<td(.*)td>$/s, '<th$1th>')
}

/** A name is one line, and no number. */
function isName(cell: Element): boolean {
  const line = cell.matches('td') ? cell.querySelector(':scope > p:only-child') : null
  return /^[^\p{L}\p{N}]*\p{L}/u.test(line?.textContent ?? '')
}

function readCell(cell: HTMLTableCellElement, around: Around, read: ReadShown): Element {
  const written = cell.cloneNode() as HTMLElement
  written.removeAttribute('align')
  written.style.textAlign = sideOf(cell)
  const blocks = read(cell, { ...around, spacing: spacingOf(cell, around.spacing), line: 'p' })
  written.append(...(blocks.length ? blocks : [cell.ownerDocument.createElement('p')]))
  return written
}

/** Word processors align the lines in the cell, and some programs write "left" for all words. */
function sideOf(cell: HTMLElement): string {
  const parts = [cell, ...cell.querySelectorAll<HTMLElement>('p, div')]
  const side = parts.map(part => part.style.textAlign || part.getAttribute('align')).findLast(Boolean)
  return !side || /^left$/i.test(side) ? '' : side
}
