import { onBeforeUnmount, onMounted, onUpdated } from 'vue'
import { isBelowLayer } from '../layers/layerStack'
import { fieldAt } from './fields'

type FindRow = () => Element | null | undefined

/** The newest last. Of two for one text, such as a suggested date and the labels, that one gets the keys. */
const openLists: FindRow[] = []
let holder: Element | null = null
let named = 0

/**
 * For a list in which the arrow keys move a highlight while the focus stays in a text field or on the list itself.
 * Tells screen readers which row is highlighted. They hear of another element, but not of other words in the same one:
 * a row that typing can highlight needs its entry as `key`.
 */
export function tellActiveRow(findRow: FindRow): void {
  onMounted(() => {
    openLists.push(findRow)
    tell()
    document.addEventListener('focusin', tell)
  })
  onUpdated(tell)
  onBeforeUnmount(() => {
    openLists.splice(openLists.indexOf(findRow), 1)
    tell()
  })
}

function tell(): void {
  const focused = document.activeElement
  const row = openLists.map(find => find()).findLast(found => found && !isBelowLayer(found))
  const canTell = row && (fieldAt(focused) === focused || focused?.role === 'listbox')
  const next = canTell ? focused : null
  if (holder !== next) holder?.removeAttribute('aria-activedescendant')
  holder = next
  if (row) next?.setAttribute('aria-activedescendant', (row.id ||= `row-${++named}`))
}
