import { Extension } from '@tiptap/core'
import { Plugin, PluginKey, type EditorState } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { debounce } from 'lodash-es'

/** Whether something was changed where the caret stands. */
const key = new PluginKey<boolean>('steadyColumns')
/** Milliseconds. By then a double-click has ended. */
const PAUSE = 500

/**
 * The columns of a table fit their text. While somebody writes in it they keep their widths, and only grow for a long
 * word. The widths are on the screen alone. Those that were chosen by dragging belong to the page.
 */
export const SteadyColumns = Extension.create({
  name: 'steadyColumns',
  addProseMirrorPlugins: () => [
    new Plugin({
      key,
      state: {
        init: () => false,
        apply: ({ docChanged, selectionSet }, wasChanged) => docChanged || (wasChanged && !selectionSet),
      },
      props: { decorations: markChangedCell },
      view: createSteadyColumns,
    }),
  ],
})

/**
 * Marks the cell in which somebody writes by a class. The stylesheet then wraps its text where it would have widened
 * the column. Until the first letter the column needs that width, since it has yet to be held.
 */
function markChangedCell(state: EditorState): DecorationSet | null {
  if (!key.getState(state)) return null
  const { $head } = state.selection
  for (let depth = $head.depth; depth > 0; depth--) {
    if (!/cell$/.test($head.node(depth).type.spec.tableRole as string)) continue
    return DecorationSet.create(state.doc, [
      Decoration.node($head.before(depth), $head.after(depth), { class: 'changed' }),
    ])
  }
  return null
}

function createSteadyColumns() {
  let held = new Map<HTMLElement, string>()
  let table: Element | null = null

  function release(): void {
    for (const [column, width] of held) {
      if (column.style.width === width) column.style.width = ''
      delete column.dataset.held
    }
    held = new Map()
  }

  function hold(columns: HTMLElement[]): void {
    const widths = widthsOf(columns)
    columns.forEach((column, at) => {
      if (column.style.width) return
      column.style.width = widths[at]!
      // As the browser writes it.
      held.set(column, column.style.width)
      column.dataset.held = column.style.width
    })
  }

  /** Columns that fit again move the text below them. Under a pointer that clicks there, other words would be selected. */
  const leave = debounce((text: HTMLElement): void => {
    if (text.matches(':active')) leave(text)
    else release()
  }, PAUSE)

  return {
    update(view: EditorView): void {
      const now = tableAtCaret(view)
      if (!now) return void leave(view.dom)
      leave.cancel()
      const columns = [...now.querySelectorAll<HTMLElement>(':scope > table > colgroup > col')]
      const isSame = now === table && [...held.keys()].every(column => columns.includes(column))
      if (isSame && columns.every(column => column.style.width)) return
      release()
      table = now
      hold(columns)
    },
  }
}

/** In WebKit only cells have a width. A row with as many cells as there are columns has one in each. */
function widthsOf(columns: HTMLElement[]): string[] {
  const rows = [...(columns[0]?.closest('table')?.rows ?? [])]
  const whole = rows.find(({ cells }) => cells.length === columns.length)
  return Array.from(whole?.cells ?? columns, element => `${element.getBoundingClientRect().width}px`)
}

function tableAtCaret(view: EditorView): Element | null {
  const { $from } = view.state.selection
  for (let depth = $from.depth; depth > 0; depth--) {
    if ($from.node(depth).type.spec.tableRole === 'table') return view.nodeDOM($from.before(depth)) as Element | null
  }
  return null
}
