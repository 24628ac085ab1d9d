import type { Attributes } from '@tiptap/core'
import {
  Table as EngineTable,
  TableCell as EngineTableCell,
  TableHeader as EngineTableHeader,
} from '@tiptap/extension-table'
import type { StoredElement } from './storedAttributes'

/** The cells carry the widths of resized columns; the editor's view makes its column styles from them. */
export const Table = EngineTable.extend({
  renderHTML: () => ['table', ['tbody', 0]],
})

export const TableCell = EngineTableCell.extend({
  addAttributes() {
    return withOwnWidths(this.parent!())
  },
})

export const TableHeader = EngineTableHeader.extend({
  addAttributes() {
    return withOwnWidths(this.parent!())
  },
})

interface CellElement extends StoredElement {
  closest(name: string): { firstElementChild: { localName: string } | null } | null
}

/**
 * For a cell without a width the engine looks for it in the whole table. Here it does so only in tables from elsewhere,
 * which may have their widths in a `<colgroup>`.
 */
function withOwnWidths(attributes: Attributes): Attributes {
  const { colwidth } = attributes
  const readWidth = colwidth!.parseHTML as (cell: CellElement) => unknown
  const parseHTML = (cell: CellElement): unknown => {
    const first = cell.closest('table')?.firstElementChild?.localName ?? ''
    const mayHaveWidth = cell.getAttribute('colwidth') || ['colgroup', 'caption'].includes(first)
    return mayHaveWidth ? readWidth(cell) : null
  }
  return { ...attributes, colwidth: { ...colwidth, parseHTML } }
}
