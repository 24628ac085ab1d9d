import type { Plugin } from '@tiptap/pm/state'
import { columnResizingPluginKey } from '@tiptap/pm/tables'

/**
 * Lets people drag the borders of columns in Arabic or Hebrew, too. The engine takes the border on the right of a column
 * for the one at its end. So it is told where the pointer would be if these columns stood from left to right.
 */
export function withTurnedColumns(plugin: Plugin): Plugin {
  const { handleDOMEvents: events } = plugin.props
  if (plugin.spec.key !== columnResizingPluginKey || !events) return plugin
  const { mousemove, mousedown } = events

  events.mousemove = (view, event) => {
    const cell = turnedCellOf(event)
    if (!cell) return mousemove?.call(plugin, view, event)
    const { left, right } = cell.getBoundingClientRect()
    const { target, clientX, clientY } = event
    return mousemove?.call(plugin, view, { target, clientX: left + right - clientX, clientY } as MouseEvent)
  }

  events.mousedown = (view, event) => {
    mousedown?.call(plugin, view, event)
    if (columnResizingPluginKey.getState(view.state)?.dragging && turnedCellOf(event)) turnUntilReleased(event.clientX)
  }
  return plugin
}

function turnedCellOf({ target }: MouseEvent): Element | null {
  const cell = target instanceof Element ? target.closest('td, th') : null
  return cell && getComputedStyle(cell).direction === 'rtl' ? cell : null
}

/** The engine itself listens to the window, and makes the column wider the further right the pointer is. */
function turnUntilReleased(start: number): void {
  const listening = new AbortController()
  const turn = (event: MouseEvent) => {
    Object.defineProperty(event, 'clientX', { value: 2 * start - event.clientX })
    if (event.type === 'mouseup') listening.abort()
  }
  const options = { capture: true, signal: listening.signal }
  window.addEventListener('mousemove', turn, options)
  window.addEventListener('mouseup', turn, options)
}
