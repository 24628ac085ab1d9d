import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/**
 * The columns of a table fit their text. While somebody writes in it they keep their widths, and only grow for a long
 * word. The widths are on the screen alone. Those that were chosen by dragging belong to the page.
 */
export const SteadyColumns = Extension.create({
  name: 'steadyColumns',
  addProseMirrorPlugins: () => [new Plugin({ key: new PluginKey('steadyColumns'), view: createSteadyColumns })],
})

function createSteadyColumns() {
  let held = new Map<HTMLElement, string>()
  let table: Element | null = null

  function release(): void {
    for (const [column, width] of held) if (column.style.width === width) column.style.width = ''
    held = new Map()
  }

  function hold(columns: HTMLElement[]): void {
    const widths = columns.map(column => `${column.getBoundingClientRect().width}px`)
    columns.forEach((column, at) => {
      if (column.style.width) return
      column.style.width = widths[at]!
      // As the browser writes it.
      held.set(column, column.style.width)
    })
  }

  return {
    update(view: EditorView): void {
      const now = tableAtCaret(view)
      const columns = [...(now?.querySelectorAll<HTMLElement>(':scope > table > colgroup > col') ?? [])]
      const isSame = now === table && [...held.keys()].every(column => columns.includes(column))
      if (isSame && columns.every(column => column.style.width)) return
      release()
      table = now
      hold(columns)
    },
  }
}

function tableAtCaret(view: EditorView): Element | null {
  const { $from } = view.state.selection
  for (let depth = $from.depth; depth > 0; depth--) {
    if ($from.node(depth).type.spec.tableRole === 'table') return view.nodeDOM($from.before(depth)) as Element | null
  }
  return null
}
