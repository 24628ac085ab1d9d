import type { Editor, EditorEvents } from '@tiptap/core'
import { CellSelection } from '@tiptap/pm/tables'
import { shallowRef, watch, type ShallowRef } from 'vue'
import type { EditorController } from '../EditorController'

/** The row of the table with the caret, while the focus is in the page or in the menu for tables. */
export function useTableRow(controller: () => EditorController, menu: Readonly<ShallowRef<HTMLElement | null>>) {
  const row = shallowRef<HTMLElement | null>(null)

  function update(): void {
    const { editor } = controller()
    if (editor.isDestroyed) return
    const isInUse = editor.view.hasFocus() || menu.value?.contains(document.activeElement)
    row.value = isInUse && editor.isEditable ? rowOf(editor) : null
  }

  /** Waits, because the focus is nowhere for a moment when it moves between two elements. */
  const updateSoon = () => void setTimeout(update)
  function handleChange({ transaction }: EditorEvents['transaction']): void {
    if (transaction.getMeta('blur') === undefined) update()
  }

  function handleKey(event: KeyboardEvent): void {
    if (!row.value || event.key !== 'F10' || !event.altKey || event.shiftKey || event.ctrlKey) return
    event.preventDefault()
    event.stopPropagation()
    menu.value?.querySelector<HTMLElement>('button:enabled')?.focus({ focusVisible: true })
  }

  watch(
    controller,
    ({ editor }, _before, onCleanup) => {
      const listening = new AbortController()
      const options = { signal: listening.signal, capture: true }
      editor.on('transaction', handleChange)
      editor.view.dom.addEventListener('keydown', handleKey, options)
      document.addEventListener('focusout', updateSoon, options)
      update()
      onCleanup(() => {
        editor.off('transaction', handleChange)
        listening.abort()
      })
    },
    { immediate: true },
  )
  return row
}

/** Null while text is selected: then the formatting menu is shown. */
function rowOf({ state, view }: Editor): HTMLElement | null {
  const { selection } = state
  const { $from } = selection
  if (!selection.empty && !(selection instanceof CellSelection)) return null
  for (let depth = $from.depth; depth > 0; depth--) {
    if ($from.node(depth).type.name === 'tableRow') return view.nodeDOM($from.before(depth)) as HTMLElement | null
  }
  return null
}
