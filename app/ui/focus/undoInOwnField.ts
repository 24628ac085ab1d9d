import { plainKeyOf } from '@/shared/plainKeyOf'
import { isBelowLayer } from '../layers/layerStack'
import { fieldAt } from './fields'

/** Whether what was done last has changed no text. A page was moved, for example. */
let isOtherUndoMeant = false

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
  window.addEventListener('keydown', followKey, { capture: true })
  window.addEventListener('mousedown', followPress, { capture: true })
}

/**
 * Called when something was done beside a text. Whoever presses Ctrl+Z next means that, and would take words out of the
 * open page instead. So it does nothing until another key or a click. Those in a menu or dialog, and those that close it,
 * do not count.
 */
export function keepTextFromUndo(): void {
  isOtherUndoMeant = true
}

/** Called when a text was changed so that undo can take it back, also by a choice in a menu, and when a dialog opens. */
export function undoInText(): void {
  isOtherUndoMeant = false
}

const isInLayer = () => isBelowLayer(document.body)

function followPress(): void {
  if (!isInLayer()) isOtherUndoMeant = false
}

function followKey(event: KeyboardEvent): void {
  const { key, ctrlKey, metaKey, altKey } = event
  if (/^(?:Shift|Control|Alt|Meta|Escape)/.test(key) || isInLayer()) return
  const isUndo = (ctrlKey || metaKey) && !altKey && /^[yz]$/.test(plainKeyOf(event))
  if (!isUndo) isOtherUndoMeant = false
  else if (isOtherUndoMeant) event.preventDefault()
}
