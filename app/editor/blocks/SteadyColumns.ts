import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { columnResizingPluginKey } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'

/**
 * The columns of a table fit their text. While the caret is in it they keep their widths, and only grow for a long word.
 * The widths are on the screen alone. Those that were chosen by dragging belong to the page.
 *
 * Columns that fit again move the text below them. Under a pointer that clicks there, other words would be selected. So
 * they only do at the first letter that is written or pasted in another cell, or outside, and while the page is hidden.
 */
export const SteadyColumns = Extension.create({
  name: 'steadyColumns',
  addProseMirrorPlugins() {
    const held = new Set<HTMLTableElement>()
    let written: Element | null = null

    function hold(view: EditorView): void {
      const table = cellAtCaret(view)?.closest('table')
      if (table && holdColumns(table)) held.add(table)
    }

    function release(): void {
      for (const table of held) releaseColumns(table)
      held.clear()
    }

    function beforeWriting(view: EditorView): void {
      const cell = cellAtCaret(view)
      if (cell && cell === written) return
      written = cell
      release()
      hold(view)
    }

    function update(view: EditorView): void {
      // Else the others would share what a column loses whose border is dragged.
      if (columnResizingPluginKey.getState(view.state)?.dragging) release()
      else hold(view)
    }

    const handleDOMEvents = { beforeinput: beforeWriting, paste: beforeWriting }
    return [new Plugin({ props: { handleDOMEvents }, view: () => ({ update }) })]
  },
})

function cellAtCaret(view: EditorView): Element | null {
  const { node } = view.domAtPos(view.state.selection.from)
  return (node instanceof Element ? node : node.parentElement)?.closest('td, th') ?? null
}

const columnsOf = (table: HTMLTableElement) => [...table.querySelectorAll<HTMLElement>(':scope > colgroup > col')]

/** False if the page is hidden, where nothing has a width. */
function holdColumns(table: HTMLTableElement): boolean {
  const columns = columnsOf(table)
  // They fit again when one is added or deleted, and when a chosen width is taken back.
  const chosen = columns.map(({ style }) => style.width).join()
  if (table.dataset.held === chosen) return true
  releaseColumns(table)
  // In WebKit only cells have a width. A row with as many cells as there are columns has one in each.
  const whole = [...table.rows].find(({ cells }) => cells.length === columns.length)
  const widths = Array.from(whole?.cells ?? columns, element => element.getBoundingClientRect().width)
  if (widths.includes(0)) return false
  for (const [at, { style }] of columns.entries()) style.setProperty('--held', `${widths[at]}px`)
  table.dataset.held = chosen
  return true
}

export function releaseColumns(table: HTMLTableElement): void {
  for (const { style } of columnsOf(table)) style.removeProperty('--held')
  delete table.dataset.held
}
