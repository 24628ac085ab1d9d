import { isOfSecondPress } from '../steadyClicks'
import { layerAround } from './layerStack'

/** Where presses may lead elsewhere, besides menus and dialogs: what a tab shows, and the window's edges. */
const PLACES = '[role="tabpanel"] > *, #sidebar, .app-header'

/** Where the first press was. */
let pressed: Element | null = null

/**
 * The second press of a double-click does nothing where the first has led elsewhere or opened something: it would hit
 * what lay beneath a menu, or close what has just opened. Called once, before the window shows anything.
 */
export function dropSecondPress(): void {
  for (const kind of ['mousedown', 'click', 'dblclick'] as const)
    window.addEventListener(kind, followPress, { capture: true })
  // On macOS, the first press in a window behind others only brings it to the front, and nobody hears of it.
  window.addEventListener('blur', () => (pressed = null))
}

function followPress(event: MouseEvent): void {
  const target = event.target as Element
  const place = layerAround(target) ?? target.closest(PLACES)
  if (!isOfSecondPress(event)) {
    if (event.type === 'mousedown') pressed = place
  } else if ((pressed && place !== pressed) || isToggle(target)) {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
}

/** Opens with one press and closes with the next. In a field, a double-click selects a word. */
function isToggle(target: Element): boolean {
  return !target.matches('input') && target.closest('[aria-expanded], [aria-haspopup]') !== null
}
