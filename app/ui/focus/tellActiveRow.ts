import { onBeforeUnmount, onMounted, watch } from 'vue'
import { fieldAt } from './fields'

/**
 * For a list in which the arrow keys move a highlight while the focus stays in a text field or on the list itself.
 * Tells screen readers which row is highlighted.
 */
export function tellActiveRow(idOfRow: () => string | undefined): void {
  let holder: Element | null = null

  function tell(): void {
    const focused = document.activeElement
    const canTell = fieldAt(focused) === focused || focused?.role === 'listbox'
    const next = canTell && idOfRow() ? focused : null
    if (holder !== next) holder?.removeAttribute('aria-activedescendant')
    holder = next
    next?.setAttribute('aria-activedescendant', idOfRow()!)
  }

  watch(idOfRow, tell, { flush: 'post' })
  onMounted(() => {
    tell()
    document.addEventListener('focusin', tell)
  })
  onBeforeUnmount(() => {
    document.removeEventListener('focusin', tell)
    holder?.removeAttribute('aria-activedescendant')
  })
}
