import { onBeforeUnmount, onMounted, onUpdated } from 'vue'
import { isBelowLayer } from '../layers/layerStack'
import { fieldAt } from './fields'

let named = 0

/**
 * For a list in which the arrow keys move a highlight while the focus stays in a text field or on the list itself.
 * Tells screen readers which row is highlighted. They hear of another element, but not of other words in the same one:
 * a row that typing can highlight needs its entry as `key`.
 */
export function tellActiveRow(findRow: () => Element | null | undefined): void {
  let holder: Element | null = null

  function tell(): void {
    const focused = document.activeElement
    const row = findRow()
    const canTell = row && !isBelowLayer(row) && (fieldAt(focused) === focused || focused?.role === 'listbox')
    const next = canTell ? focused : null
    if (holder !== next) holder?.removeAttribute('aria-activedescendant')
    holder = next
    if (row) next?.setAttribute('aria-activedescendant', (row.id ||= `row-${++named}`))
  }

  onMounted(() => {
    tell()
    document.addEventListener('focusin', tell)
  })
  onUpdated(tell)
  onBeforeUnmount(() => {
    document.removeEventListener('focusin', tell)
    holder?.removeAttribute('aria-activedescendant')
  })
}
