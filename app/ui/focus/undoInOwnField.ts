import { isBelowLayer } from '../layers/layerStack'
import { fieldAt } from './fields'

/**
 * Once a field has nothing left to undo, the browser goes on in the one that was written in before. Ctrl+Z in the search
 * bar would then change the page behind it, where nobody looks.
 */
export function undoInOwnField(): void {
  const keep = (event: InputEvent): void => {
    const { inputType, target } = event
    if (!inputType.startsWith('history') || !(target instanceof Element)) return
    const { activeElement } = document
    const isElsewhere = fieldAt(activeElement) !== null && !target.contains(activeElement)
    if (!isElsewhere && !isBelowLayer(target)) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('beforeinput', keep, { capture: true })
}
