import { Extension } from '@tiptap/core'
import { Plugin, type EditorState } from '@tiptap/pm/state'
import { columnResizingPluginKey } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'

/**
 * The columns of a table stand still until a text in it needs another line, or the page has another width. Then they fit
 * their text anew. The widths are on the screen alone. Those that were chosen by dragging belong to the page.
 *
 * Columns that fit anew move the text below them. At a press they never do, or other words would be selected.
 */
export const SteadyColumns = Extension.create({
  name: 'steadyColumns',
  addProseMirrorPlugins() {
    let heights = new Map<Element, number>()

    function update(view: EditorView, { doc }: EditorState): void {
      // There is none in a page that cannot be changed.
      const resizing = columnResizingPluginKey.getState(view.state)
      if (resizing?.dragging) return holdBefore(view.nodeDOM(resizing.activeHandle) as HTMLTableCellElement)

      const { node } = view.domAtPos(view.state.selection.from)
      const cell = (node instanceof Element ? node : node.parentElement)?.closest('td, th')
      const table = cell?.closest('table')
      if (!cell || !table) return heights.clear()

      const isHigher = ([part, height]: [Element, number]) => height > (heights.get(part) ?? Infinity)
      if (doc !== view.state.doc && [...heightsIn(table, cell)].some(isHigher)) releaseColumns(table)
      holdColumns(table)
      heights = heightsIn(table, cell)
    }

    return [new Plugin({ view: () => ({ update }) })]
  },
})

/** Of the lines in the cell, and of the table's rows on average: another row of one line makes that no higher. */
function heightsIn(table: HTMLTableElement, cell: Element): Map<Element, number> {
  const heights = new Map(Array.from(cell.children, line => [line, line.clientHeight]))
  return heights.set(table, table.getBoundingClientRect().height / table.rows.length)
}

const columnsOf = (table: HTMLTableElement) => [...table.querySelectorAll<HTMLElement>(':scope > colgroup > col')]

function holdColumns(table: HTMLTableElement): void {
  const columns = columnsOf(table)
  const chosen = columns.map(({ style }) => style.width).join()
  if (table.dataset.held === chosen) return
  // They fit again when one is added or deleted, and when a chosen width is taken back.
  if (table.dataset.held !== undefined) releaseColumns(table)
  // In WebKit only cells have a width. A row with as many cells as there are columns has one in each.
  const whole = [...table.rows].find(({ cells }) => cells.length === columns.length)
  const widths = Array.from(whole?.cells ?? columns, element => element.getBoundingClientRect().width)
  // While the page is hidden, nothing has a width.
  if (widths.includes(0)) return
  for (const [at, { style }] of columns.entries()) style.setProperty('--held', `${widths[at]}px`)
  table.dataset.held = chosen
}

export function releaseColumns(table: HTMLTableElement, first = 0): void {
  for (const { style } of columnsOf(table).slice(first)) style.removeProperty('--held')
  delete table.dataset.held
}

/** While the border of a column is dragged, those behind it share what it gains or loses. The last one has none. */
function holdBefore(cell: HTMLTableCellElement): void {
  const table = cell.closest('table')!
  holdColumns(table)
  releaseColumns(table, cell.nextElementSibling ? cell.cellIndex : 0)
}
